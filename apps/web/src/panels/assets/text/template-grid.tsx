import { insertTextTemplate } from '../../../editor/text-templates.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { TEXT_TEMPLATES, type TextTemplate } from '../../../model/text/templates.ts';
import { DraggableItem } from '../draggable-item.tsx';

const MOVEMENTS = `
@keyframes tavo-tpl-rise { 0% { translate: 0 18px; opacity: 0 } 35%, 80% { translate: 0; opacity: 1 } 100% { opacity: 0 } }
@keyframes tavo-tpl-crawl { from { translate: 110% } to { translate: -110% } }
@keyframes tavo-tpl-roll { from { translate: 0 70% } to { translate: 0 -110% } }`;

const PREVIEWS = {
  rise: { label: '올라가기', look: 'animate-[tavo-tpl-rise_2.4s_ease-out_infinite] rounded-sm' },
  ticker: { label: '흘러가는 문구 ▶', look: 'mb-2 animate-[tavo-tpl-crawl_4s_linear_infinite] self-end' },
  roll: { label: '제작\n홍길동\n촬영\n김철수', look: 'animate-[tavo-tpl-roll_5s_linear_infinite]' },
} as const;

function TemplatePreview({ template: { preview, params } }: { template: TextTemplate }) {
  const { label, look } = PREVIEWS[preview];
  return (
    <span
      aria-hidden="true"
      className="flex size-full items-center justify-center overflow-hidden bg-[linear-gradient(135deg,#27272a,#52525b)]"
    >
      <span
        className={cn('whitespace-pre px-1.5 py-0.5 text-center font-bold text-[11px]', look)}
        style={{
          color: String(params.color),
          background: String(params['background.color'] ?? 'transparent'),
        }}
      >
        {label}
      </span>
    </span>
  );
}

export function TextTemplateGrid() {
  const editor = useEditor();
  return (
    <section aria-label="모션 텍스트" className="col-span-full mt-2">
      <style>{MOVEMENTS}</style>
      <h3 className="font-medium text-sm">모션 텍스트</h3>
      <p className="mt-0.5 mb-2 text-muted-foreground text-xs">움직이는 글 — 넣은 뒤 글은 속성에서 고쳐요</p>
      <div className="grid grid-cols-3 gap-2">
        {TEXT_TEMPLATES.map((template) => {
          const { id, name, content } = template;
          return (
            <DraggableItem
              key={id}
              name={name}
              preview={<TemplatePreview template={template} />}
              dragData={{ type: 'text', id: `text-template-${id}`, name, content, templateId: id }}
              aspectRatio={1}
              onAddToTimeline={({ currentTime }) =>
                insertTextTemplate({ editor, template, startTime: currentTime })
              }
            />
          );
        })}
      </div>
    </section>
  );
}
