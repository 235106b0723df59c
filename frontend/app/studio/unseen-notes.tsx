import { Link } from 'wouter';

/** What a page out of sight has to say. */
export interface Unseen {
  frame: HTMLIFrameElement;
  text: string;
}

/** They take the focus from nobody, and lead to their pages. */
export function UnseenNotes({ notes, onClose }: { notes: Unseen[]; onClose: (note: Unseen) => void }) {
  return (
    <ul className="fixed right-4 bottom-4 z-50 flex w-80 flex-col gap-2" role="status">
      {notes.map((note) => (
        <li key={note.frame.dataset.seen} className="card flex items-start gap-2 p-3 shadow-lg">
          <p className="min-w-0 flex-1 wrap-anywhere">
            <b className="block">{note.frame.title}</b>
            {note.text}{' '}
            <Link className="text-brand underline" href={`/studio/${note.frame.dataset.place}`}>
              보러 가기
            </Link>
          </p>
          <button className="btn px-1.5" type="button" aria-label="닫기" onClick={() => onClose(note)}>
            ✕
          </button>
        </li>
      ))}
    </ul>
  );
}
