// biome-ignore-all lint/suspicious/noArrayIndexKey: messages and pictures have no ids, and may be there twice
import { useState } from 'react';
import { chooseFiles } from '../../../../lib/base/files.ts';
import {
  addChatImages,
  attachChatFiles,
  attachChatText,
  attachDocumentUrl,
  chatTakesPictures,
  modelName,
} from '../../state/attach.ts';
import { deleteCurrentSession } from '../../state/results.ts';
import { change, isBusy, showError, useWorkspace } from '../../state/workspace.ts';
import { AttachPicker } from '../attach-picker.tsx';
import { AttachedPicture, AttachedText } from '../attached.tsx';
import { Composer, ROUND_BUTTON } from '../composer/composer.tsx';
import { ErrorLine } from '../error-line.tsx';
import { Headline, Stage } from '../stage.tsx';
import { Message } from './message.tsx';

const FILE_TYPES = 'image/*,.txt,.md,.csv,.json,.pdf,text/plain,text/markdown,application/pdf';

function AttachButton() {
  const [picking, setPicking] = useState(false);
  const pictures = chatTakesPictures();
  const open = () => {
    if (!chatTakesPictures())
      showError(`${modelName()}은 이미지를 입력으로 받지 못해요 — 글·PDF(텍스트로 추출)만 첨부할 수 있어요.`);
    setPicking(true);
  };
  return (
    <>
      <button className={`${ROUND_BUTTON} text-xl`} type="button" title="첨부 — 라이브러리/PC" onClick={open}>
        +
      </button>
      {picking && (
        <AttachPicker
          title="라이브러리에서 첨부"
          empty={pictures ? '첨부할 이미지·글·문서가 없어요' : '첨부할 글이 없어요 (저장한 글·txt·PDF 문서)'}
          onPicture={pictures ? (url) => void addChatImages([url]) : undefined}
          texts={{ onNote: attachChatText, onDocument: attachDocumentUrl }}
          onUpload={() => void chooseFiles(FILE_TYPES, { multiple: true }).then(attachChatFiles)}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  );
}

function Attachments() {
  const document = useWorkspace((state) => state.chatDocument);
  const images = useWorkspace((state) => state.chatImages);
  return (
    <>
      {document && <AttachedText text={document} onRemove={() => change({ chatDocument: undefined })} />}
      <div className="flex gap-2 empty:hidden">
        {images.map((url, index) => (
          <AttachedPicture
            key={index}
            url={url}
            onRemove={() => change({ chatImages: images.toSpliced(index, 1) })}
          />
        ))}
      </div>
    </>
  );
}

function Typing() {
  if (!useWorkspace(isBusy)) return null;
  return (
    <output className="flex gap-1.5 py-2" aria-label="답변을 쓰는 중">
      {[0, 150, 300].map((delay) => (
        <span
          key={delay}
          className="size-2 animate-bounce rounded-full bg-soft"
          style={{ animationDelay: `${delay}ms` }}
        />
      ))}
    </output>
  );
}

export function ChatView() {
  const messages = useWorkspace((state) => state.messages);
  const docked = messages.length > 0;
  return (
    <Stage
      docked={docked}
      headroom="basis-[28%]"
      width="max-w-184"
      entries={messages}
      dock={
        <>
          <ErrorLine />
          <Attachments />
          <Composer docked={docked}>
            <AttachButton />
          </Composer>
        </>
      }
    >
      {docked ? (
        <button
          className="btn-small top-2 -mt-3 -mb-4 self-end @4xl:sticky @4xl:-mr-12"
          type="button"
          title="이 대화 삭제"
          onClick={() => void deleteCurrentSession()}
        >
          🗑
        </button>
      ) : (
        <Headline />
      )}
      <div className="flex flex-col" role="log" aria-label="대화">
        {!docked && <p className="-mt-2 text-center text-soft">대화를 시작해보세요. 맥락이 유지됩니다.</p>}
        {messages.map((message, index) => (
          // The text tells a message from one that has moved into its place, whose buttons have states of their own.
          <Message key={`${index} ${message.content}`} message={message} index={index} />
        ))}
        <Typing />
      </div>
    </Stage>
  );
}
