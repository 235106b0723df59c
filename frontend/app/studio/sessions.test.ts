import { expect, test, vi } from 'vitest';
import type { Generation } from '../../lib/api/index.ts';
import { renameSession, sessionTitle } from '../../lib/library/titles.ts';
import { sessionRows } from './sessions.ts';

const item = (id: number, session_id: string, prompt: string) =>
  ({ id, session_id, prompt, created_at: `2026-01-0${id}` }) as Generation;

test('a session is one row: its newest item under its first words', () => {
  const rows = sessionRows([item(1, 's_a', '처음'), item(3, 's_a', '나중'), item(2, '', '혼자')]);
  expect(rows.map(({ id, key, firstPrompt }) => [id, key, firstPrompt])).toEqual([
    [3, 's_a', '처음'],
    [2, 'row-2', '혼자'],
  ]);
});

test('a session is called by its given name, else by the words of its user', () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  });
  const chat = item(1, 's_a', '[이전 대화 요약]\n긴 이야기\n\n사용자: 고양이를\n 그려줘\n어시스턴트: 네');
  expect(sessionTitle(chat)).toBe('고양이를 그려줘');
  renameSession('s_a', '  고양이  ');
  expect(sessionTitle(chat)).toBe('고양이');
  renameSession('s_a', ' ');
  expect(sessionTitle(chat)).toBe('고양이를 그려줘');
  expect(sessionTitle(item(2, '', ''))).toBe('(프롬프트 없음)');
});
