import { type ComponentProps, type DragEvent, useRef, useState } from 'react';
import { useEditor } from '../editor/use-editor.ts';
import { hasDragLeft } from '../lib/dom.ts';

interface FileUploadOptions {
  /** Types for the file picker, as in a file input. */
  accept?: string;
  multiple?: boolean;
  onFilesSelected?: (files: File[]) => void;
}

interface FileUpload {
  isDragOver: boolean;
  openFilePicker: () => void;
  /** For a hidden `<input>`. */
  fileInputProps: ComponentProps<'input'>;
  /** For the panel that takes dropped files. */
  dragProps: Pick<ComponentProps<'div'>, 'onDragEnter' | 'onDragOver' | 'onDragLeave' | 'onDrop'>;
}

/** Lets a panel take files from the computer, picked or dropped. */
export function useFileUpload(options: FileUploadOptions = {}): FileUpload {
  const { accept = '*', multiple = false, onFilesSelected } = options;
  const { dragSource } = useEditor().timeline;
  const picker = useRef<HTMLInputElement>(null);
  const [isDragOver, setIsDragOver] = useState(false);

  /** Cards of the editor's own panels are dragged as well, and sometimes carry their picture as a file. */
  const isFileDrag = ({ dataTransfer }: DragEvent) =>
    dataTransfer.types.includes('Files') && !dragSource.isActive();

  const select = (files: Iterable<File>) => {
    const chosen = [...files].slice(0, multiple ? undefined : 1);
    if (chosen.length > 0) onFilesSelected?.(chosen);
  };

  return {
    isDragOver,
    openFilePicker: () => picker.current?.click(),
    fileInputProps: {
      ref: picker,
      type: 'file',
      accept,
      multiple,
      hidden: true,
      onChange: ({ currentTarget }) => {
        select(currentTarget.files ?? []);
        currentTarget.value = ''; // else the same file can't be picked again
      },
    },
    dragProps: {
      onDragEnter: (event) => {
        event.preventDefault();
        if (isFileDrag(event)) setIsDragOver(true);
      },
      onDragLeave: (event) => {
        event.preventDefault();
        if (hasDragLeft(event)) setIsDragOver(false);
      },
      onDragOver: (event) => event.preventDefault(),
      onDrop: (event) => {
        event.preventDefault();
        setIsDragOver(false);
        if (isFileDrag(event)) select(event.dataTransfer.files);
      },
    },
  };
}
