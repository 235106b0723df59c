/*
 * Holds two sample workflows as constants, one making a poster from a given text and one going
 * from chat to picture to video. Nodes pass results on by reference: '{{n1.output}}' stands for
 * what node n1 gives, so the id in it must be that of a node in the same graph.
 */
import type { Workflow } from '../base/records.ts';

/**
 * Both samples share these very objects for outputs, chats and states, so changing one in place
 * would change the other. With builtin set, the PUT route refuses to save over a workflow.
 */
const SAMPLE = { builtin: true, author: 'TAVO LABS 샘플', price: 0, outputs: {}, chats: {}, states: {} };

export const BUILT_IN: readonly Workflow[] = [
  {
    ...SAMPLE,
    id: 'wf_sample_poster',
    name: '샘플 · 글로 포스터 만들기',
    description: '준비된 글을 가져와 세로 포스터 한 장을 만들어요. 샘플 모델로 실행돼요.',
    emoji: '🪧',
    category: 'image',
    gradient: 'linear-gradient(135deg, #fbbf24, #f472b6)',
    graph: {
      inputs: [],
      nodes: [
        { id: 'n1', type: 'text', source: 'asset', value: '우리 학교 가을 축제에 초대합니다', prompt: '' },
        {
          id: 'n2',
          type: 'image',
          model: 'sample-image',
          prompt: '{{n1.output}}',
          params: { aspect_ratio: '3:4' },
        },
      ],
    },
  },
  {
    ...SAMPLE,
    id: 'wf_sample_film',
    name: '샘플 · 아이디어에서 영상까지',
    description: '채팅으로 장면을 정하고, 그림으로 그린 뒤, 짧은 영상으로 이어요. 샘플 모델로 실행돼요.',
    emoji: '🎞️',
    category: 'video',
    gradient: 'linear-gradient(135deg, #38bdf8, #8b5cf6)',
    graph: {
      inputs: [],
      nodes: [
        {
          id: 'n1',
          type: 'text',
          model: 'sample-chat',
          prompt: '바닷가 마을의 아침을 한 장면으로 묘사해 줘',
        },
        {
          id: 'n2',
          type: 'image',
          model: 'sample-image',
          prompt: '{{n1.output}}',
          params: { aspect_ratio: '16:9' },
        },
        {
          id: 'n3',
          type: 'video',
          model: 'sample-video',
          prompt: '해가 천천히 떠오른다',
          params: { start_frame: '{{n2.output}}', aspect_ratio: '16:9', duration: 2 },
        },
      ],
    },
  },
];
