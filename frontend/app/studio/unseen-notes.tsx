import { Link } from 'wouter';
import { type Entry, type OpenPage, openPages } from './frames.ts';

/** What pages out of sight have to say. It takes the focus from nobody, and leads to them. */
export function UnseenNotes({ userId, onClose }: { userId: string; onClose: () => void }) {
  const close = (page: OpenPage) => {
    page.note = '';
    onClose();
  };
  return (
    <ul className="fixed right-4 bottom-4 z-50 flex w-80 flex-col gap-2" role="status">
      {openPages().map(
        (page) =>
          page.note && (
            <li key={page.id} className="card flex items-start gap-2 p-3 shadow-lg">
              <p className="min-w-0 flex-1 wrap-anywhere">
                <b className="block">{page.frame.title}</b>
                {page.note}{' '}
                <Link
                  className="whitespace-nowrap text-brand underline"
                  href={page.place}
                  state={{ user: userId, page: page.id } satisfies Entry}
                >
                  보러 가기
                </Link>
              </p>
              <button className="btn px-1.5" type="button" aria-label="닫기" onClick={() => close(page)}>
                ✕
              </button>
            </li>
          ),
      )}
    </ul>
  );
}
