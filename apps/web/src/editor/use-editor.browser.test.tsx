import { useState } from 'react';
import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import { show } from '../../testing/view.tsx';
import { EditorCore } from './core.ts';
import { useEditor } from './use-editor.ts';

const drawn = { list: 0, record: 0, editor: 0 };

function ReadsList() {
  drawn.list++;
  const elements = useEditor(({ selection }) => [...selection.getSelectedElements()]);
  return <output>{elements.map(({ elementId }) => elementId).join()}</output>;
}

function ReadsRecord() {
  drawn.record++;
  const { volume } = useEditor(({ playback }) => ({ volume: playback.getVolume() }));
  return <p>{volume}</p>;
}

function OnlyActs() {
  drawn.editor++;
  const { playback } = useEditor();
  return (
    <button type="button" onClick={() => playback.mute()}>
      mute
    </button>
  );
}

function ReadsOneOfMany() {
  const [index, setIndex] = useState(0);
  const id = useEditor(({ selection }) => selection.getSelectedElements()[index]?.elementId);
  return (
    <button type="button" onClick={() => setIndex(index + 1)}>
      {id}
    </button>
  );
}

test('a component is drawn anew only when the value it reads has changed', () => {
  const { playback, selection } = EditorCore.getInstance();
  show([<ReadsList key="list" />, <ReadsRecord key="record" />, <OnlyActs key="editor" />]);
  expect(drawn).toEqual({ list: 1, record: 1, editor: 1 });
  flushSync(() => playback.setVolume({ volume: 0.5 }));
  expect(drawn).toEqual({ list: 1, record: 2, editor: 1 });
  flushSync(() => selection.setSelectedElements({ elements: [{ trackId: 't', elementId: 'a' }] }));
  expect(document.querySelector('output')?.textContent).toBe('a');
  expect(drawn).toEqual({ list: 2, record: 3, editor: 1 });
});

test('a component reads with the newest of its own values', () => {
  const elements = ['a', 'b'].map((elementId) => ({ trackId: 't', elementId }));
  EditorCore.getInstance().selection.setSelectedElements({ elements });
  show(<ReadsOneOfMany />);
  const button = document.querySelector('button');
  flushSync(() => button?.click());
  expect(button?.textContent).toBe('b');
});
