/*
 * Shows the length, dates and shortened id of one project as a read-only list of labelled rows.
 * The owner holds the open state; both footer buttons merely report false through `onOpenChange`,
 * and nothing about the project is changed here.
 */
import type { ReactNode } from 'react';
import type { ProjectMetadata } from '../../../model/project/types.ts';
import { Button } from '../../../ui/button.tsx';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../../ui/dialog.tsx';
import { focusPanel } from '../../../ui/layers.tsx';
import { formatDate, formatDuration } from '../format.ts';

/**
 * Yields a `dt` and `dd` pair, so it belongs inside a `dl`; HTML allows a `div` to group such a
 * pair there.
 */
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex items-center justify-between gap-4 text-sm">
    <dt className="text-muted-foreground">{label}</dt>
    <dd>{children}</dd>
  </div>
);

interface ProjectInfoDialogProps {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  project: ProjectMetadata;
}

/**
 * A project without length gives null from `formatDuration` and is shown as 0:00. The id is cut to
 * its first 8 characters for display, so it can't serve as a full key.
 */
export const ProjectInfoDialog = ({ isOpen, onOpenChange, project }: ProjectInfoDialogProps) => (
  <Dialog open={isOpen} onOpenChange={onOpenChange}>
    <DialogContent onOpenAutoFocus={focusPanel}>
      <DialogHeader className="min-w-0">
        <DialogTitle className="truncate">{project.name}</DialogTitle>
      </DialogHeader>
      <DialogBody>
        <dl className="flex flex-col gap-4">
          <Row label="길이">{formatDuration(project.duration) ?? '0:00'}</Row>
          <Row label="만든 날짜">{formatDate(project.createdAt)}</Row>
          <Row label="수정한 날짜">{formatDate(project.updatedAt)}</Row>
          <Row label="프로젝트 ID">
            <code className="rounded-sm bg-muted px-1.5 py-0.5 font-mono text-xs">
              {project.id.slice(0, 8)}
            </code>
          </Row>
        </dl>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={() => onOpenChange(false)}>
          Close
        </Button>
        <Button onClick={() => onOpenChange(false)}>완료</Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
);
