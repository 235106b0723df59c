/*
 * Shows the active project's settings in two tabs, one for its details and one for its background.
 * The project is read through a selector and handed down as props; changes to frame rate and size
 * come back through update, while the background tab writes to the project by itself. With no
 * active project nothing is drawn.
 */
import type { ReactNode } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import type { SettingsChange } from '../../../model/project/canvas-size.ts';
import { floatToFrameRate, frameRateToFloat } from '../../../model/time/frame-rate.ts';
import { Section, SectionContent, SectionHeader, SectionTitle } from '../../../ui/section.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../../ui/select.tsx';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../../../ui/tabs.tsx';
import { PanelView } from '../panel-view.tsx';
import { BackgroundContent } from './background/background-content.tsx';
import { CanvasSizeRows, type SettingsProps } from './canvas-size-rows.tsx';

/**
 * Values are strings because the select compares and reports strings; FrameRateSelect turns the
 * chosen one back into a number.
 */
const FPS_PRESETS = [24, 25, 30, 60, 120].map((fps) => ({ value: String(fps), label: `${fps} fps` }));

/** Name, frame rate, size and background of the film. */
export function SettingsView() {
  const { project } = useEditor();
  // This is what the view draws. The call above supplies the project manager for writing.
  const active = useEditor((editor) => editor.project.getActiveOrNull());
  if (!active) return null;
  const { settings, metadata } = active;
  // Changes of size and frame rate meet here. A falsy change makes no call, so the rows can pass
  // on a helper's result without looking at it. No pushHistory is given, so the manager's default
  // applies, unlike in the background tab, which sets it with each write.
  const update = (change: SettingsChange) => {
    if (change) void project.updateSettings({ settings: change });
  };
  // Tabs goes round the whole panel because the triggers sit in its header and the contents in its
  // body, and both need the same tab state. The list is a node and not a string, so PanelView
  // shows it without its heading style.
  return (
    <Tabs defaultValue="info" className="size-full">
      <PanelView
        contentClassName="p-0"
        title={
          <TabsList>
            <TabsTrigger value="info">프로젝트 정보</TabsTrigger>
            <TabsTrigger value="background">배경</TabsTrigger>
          </TabsList>
        }
      >
        <TabsContent value="info">
          <Plain title="이름">
            <p className="truncate text-sm" title={metadata.name}>
              {metadata.name}
            </p>
          </Plain>
          <Plain title="프레임 레이트">
            <FrameRateSelect {...{ settings, update }} />
          </Plain>
          <Section collapsible sectionKey="settings:aspect-ratio" showBottomBorder={false}>
            <SectionHeader>
              <SectionTitle>화면 비율</SectionTitle>
            </SectionHeader>
            <SectionContent className="flex flex-col gap-0.5">
              <CanvasSizeRows {...{ settings, update }} />
            </SectionContent>
          </Section>
        </TabsContent>
        <TabsContent value="background">
          <BackgroundContent background={settings.background} />
        </TabsContent>
      </PanelView>
    </Tabs>
  );
}

/**
 * A section that can't be folded, and so takes no key, unlike the one for the aspect ratio.
 */
const Plain = ({ title, children }: { title: string; children: ReactNode }) => (
  <Section>
    <SectionHeader>
      <SectionTitle>{title}</SectionTitle>
    </SectionHeader>
    <SectionContent>{children}</SectionContent>
  </Section>
);

function FrameRateSelect({ settings, update }: SettingsProps) {
  // Rounded to meet the presets: 30000/1001, about 29.97, shows as 30 fps. A rate of 48 matches
  // none of them, so the value becomes '' and the placeholder appears. Rounding affects the
  // display alone; the stored rate changes when a preset is picked.
  const current = String(Math.round(frameRateToFloat(settings.fps)));
  return (
    <Select
      // The first film may have brought a rate that isn't offered: the field would be blank.
      value={FPS_PRESETS.some(({ value }) => value === current) ? current : ''}
      onValueChange={(value) => update({ fps: floatToFrameRate(Number(value)) })}
    >
      <SelectTrigger className="w-full" aria-label="프레임 레이트">
        <SelectValue placeholder="프레임 레이트 선택" />
      </SelectTrigger>
      <SelectContent>
        {FPS_PRESETS.map(({ value, label }) => (
          <SelectItem key={value} value={value}>
            {label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
