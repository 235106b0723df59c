import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { textList } from '../../rules/models.ts';
import { insertMention, mentionQuery } from '../../rules/prompt.ts';
import { GEN_TABS } from '../../rules/tabs.ts';
import { submitGeneration } from '../../state/generate.ts';
import { change, referenceTags, useWorkspace } from '../../state/workspace.ts';

const AUDIO_PLACEHOLDERS: Readonly<Record<string, string>> = {
  el_sfx: '어떤 소리인지 설명하세요 (예: 문 여닫는 소리, 창밖의 빗소리).',
  el_tts: '읽어줄 글을 그대로 입력하세요.',
  el_music: '어떤 음악인지 설명하세요 (예: 90년대 힙합 비트).',
  musicgen: '어떤 음악인지 설명하세요 (예: 잔잔한 피아노 연주).',
};

function MentionPicker({ query, onPick }: { query: string; onPick: (tag: string) => void }) {
  const params = useWorkspace((state) => state.params);
  const urls = textList(params.ref_images);
  const offered = referenceTags(params)
    .map((tag, index) => ({ tag, url: urls[index], position: index + 1 }))
    .filter(({ tag }) => tag.includes(query));
  if (offered.length === 0) return null;
  return (
    <div className="menu absolute bottom-full left-3 mb-2 max-h-60">
      {offered.map(({ tag, url, position }) => (
        <button
          key={position}
          className="menu-item w-full hover:bg-raised"
          type="button"
          // The prompt box must keep the focus, or the picker closes before the click.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onPick(tag)}
        >
          <img className="size-8 rounded-md object-cover" src={url} alt="" />
          {tag}
          <span className="ml-auto pl-3 text-sm text-soft">{position}번째</span>
        </button>
      ))}
    </div>
  );
}

export function PromptBox() {
  const box = useRef<HTMLTextAreaElement>(null);
  const prompt = useWorkspace((state) => state.prompt);
  const placeholder = useWorkspace(
    ({ tab, model }) => AUDIO_PLACEHOLDERS[model?.id ?? ''] ?? GEN_TABS[tab].placeholder,
  );
  const [query, setQuery] = useState<string>();

  useEffect(() => {
    if (document.activeElement === document.body) box.current?.focus();
    return useWorkspace.subscribe((state, before) => {
      if (state.focusRequests !== before.focusRequests) box.current?.focus();
    });
  }, []);

  const mention = (tag: string) => {
    const { text, caret } = insertMention(prompt, box.current?.selectionStart ?? prompt.length, tag);
    change({ prompt: text });
    setQuery(undefined);
    requestAnimationFrame(() => {
      box.current?.focus();
      box.current?.setSelectionRange(caret, caret);
    });
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') setQuery(undefined);
    if (event.key !== 'Enter' || event.shiftKey) return;
    event.preventDefault();
    setQuery(undefined);
    // Held on, it would try again and again what has failed.
    if (!event.repeat) void submitGeneration();
  };

  return (
    <>
      {query !== undefined && <MentionPicker query={query} onPick={mention} />}
      <textarea
        ref={box}
        className="field-sizing-content max-h-40 w-full resize-none px-2 py-1.5 leading-relaxed outline-none placeholder:text-soft"
        rows={1}
        aria-label="프롬프트"
        placeholder={placeholder}
        value={prompt}
        onChange={({ target: { value, selectionStart } }) => {
          change({ prompt: value });
          setQuery(mentionQuery(value, selectionStart));
        }}
        onKeyDown={onKeyDown}
        onBlur={() => setQuery(undefined)}
      />
    </>
  );
}
