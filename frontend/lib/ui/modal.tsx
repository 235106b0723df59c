import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { useFocusTrap } from './focus-trap.ts';

interface ModalProps {
  /** The box's name for those who cannot see it. */
  label: string;
  /** With a title, the box gets a head with a close button. */
  title?: ReactNode;
  onClose: () => void;
  className?: string;
  children: ReactNode;
}

/** A box above the page that holds the keyboard; Escape and a press beside it ask the caller to close it. */
export function Modal({
  label,
  title,
  onClose,
  className = 'w-full max-w-md gap-3 p-5',
  children,
}: ModalProps) {
  const box = useFocusTrap(onClose);
  return createPortal(
    <div className="modal-back">
      <button
        className="absolute inset-0 cursor-default"
        type="button"
        tabIndex={-1}
        aria-hidden="true"
        onClick={onClose}
      />
      <div
        ref={box}
        className={`modal relative ${className}`}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        tabIndex={-1}
      >
        {title && (
          <div className="modal-head">
            <h3>{title}</h3>
            <button className="btn" type="button" aria-label="닫기" onClick={onClose}>
              ✕
            </button>
          </div>
        )}
        {children}
      </div>
    </div>,
    document.body,
  );
}
