import { Check } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import {
  chooseCustom,
  choosePreset,
  dimensionToAspectRatio,
  isSameSize,
  parsePixels,
  type SettingsChange,
} from '../../../model/project/canvas-size.ts';
import { DEFAULT_CANVAS_PRESETS } from '../../../model/project/project.ts';
import type { CanvasSize, ProjectSettings } from '../../../model/project/types.ts';
import { floatToFrameRate, frameRateToFloat } from '../../../model/time/frame-rate.ts';
import { FmSquarePlusIcon } from '../../../ui/icons.tsx';
import { NumberField } from '../../../ui/number-field.tsx';
import { Section, SectionContent, SectionHeader, SectionTitle } from '../../../ui/section.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../../ui/select.tsx';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../../../ui/tabs.tsx';
import { usePropertyDraft } from '../../properties/use-property-draft.ts';
import { PanelView } from '../panel-view.tsx';

const FPS_PRESETS = [24, 25, 30, 60, 120].map((fps) => ({ value: String(fps), label: `${fps} fps` }));

interface SettingsProps {
  settings: ProjectSettings;
  /** One step of the history. */
  update: (change: SettingsChange) => void;
}

/** Name, frame rate and size of the film. */
export function SettingsView() {
  const { project } = useEditor();
  const active = useEditor((editor) => editor.project.getActiveOrNull());
  if (!active) return null;
  const { settings, metadata } = active;
  const update = (change: SettingsChange) => {
    if (change) void project.updateSettings({ settings: change });
  };
  return (
    <Tabs defaultValue="info" className="size-full">
      <PanelView
        contentClassName="p-0"
        title={
          <TabsList>
            <TabsTrigger value="info">프로젝트 정보</TabsTrigger>
            <TabsTrigger value="background" disabled title="배경 — 준비 중이에요">
              배경
            </TabsTrigger>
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
              <SizeRows {...{ settings, update }} />
            </SectionContent>
          </Section>
        </TabsContent>
      </PanelView>
    </Tabs>
  );
}

const Plain = ({ title, children }: { title: string; children: ReactNode }) => (
  <Section>
    <SectionHeader>
      <SectionTitle>{title}</SectionTitle>
    </SectionHeader>
    <SectionContent>{children}</SectionContent>
  </Section>
);

function FrameRateSelect({ settings, update }: SettingsProps) {
  return (
    <Select
      value={String(Math.round(frameRateToFloat(settings.fps)))}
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

function SizeRows({ settings, update }: SettingsProps) {
  const { canvasSize, canvasSizeMode, lastCustomCanvasSize } = settings;
  const isCustom = canvasSizeMode === 'custom';
  const customize = (size: CanvasSize) => update(chooseCustom(settings, size));
  return (
    <>
      {DEFAULT_CANVAS_PRESETS.map((size) => (
        <SizeRow
          key={dimensionToAspectRatio(size)}
          icon={<RatioBox {...size} />}
          label={dimensionToAspectRatio(size)}
          isSelected={!isCustom && isSameSize(size, canvasSize)}
          onSelect={() => update(choosePreset(settings, size))}
        />
      ))}
      <SizeRow
        icon={<FmSquarePlusIcon size={16} />}
        label="직접 입력"
        isSelected={isCustom}
        onSelect={() => customize(lastCustomCanvasSize ?? canvasSize)}
      />
      {isCustom && (
        <div className="flex gap-2 pt-1.5">
          <PixelsField
            name="캔버스 너비"
            icon="W"
            value={canvasSize.width}
            onChange={(width) => customize({ ...canvasSize, width })}
          />
          <PixelsField
            name="캔버스 높이"
            icon="H"
            value={canvasSize.height}
            onChange={(height) => customize({ ...canvasSize, height })}
          />
        </div>
      )}
    </>
  );
}

const RATIO_BOX_SIZE = 16;

function RatioBox({ width, height }: CanvasSize) {
  const scale = RATIO_BOX_SIZE / Math.max(width, height);
  return (
    <span
      className="rounded-[2px] border-[1.5px] border-current"
      style={{ width: width * scale, height: height * scale }}
    />
  );
}

interface SizeRowProps {
  icon: ReactNode;
  label: string;
  isSelected: boolean;
  onSelect: () => void;
}

const SizeRow = ({ icon, label, isSelected, onSelect }: SizeRowProps) => (
  <button
    type="button"
    aria-pressed={isSelected}
    className={cn(
      'flex h-8 cursor-pointer items-center gap-2.5 rounded-md px-2 text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring/70',
      isSelected && 'bg-accent',
    )}
    onClick={onSelect}
  >
    <span className="flex size-4 items-center justify-center">{icon}</span>
    <span className="flex-1 text-left">{label}</span>
    {isSelected && <Check className="size-4 text-primary" />}
  </button>
);

interface PixelsFieldProps {
  name: string;
  icon: string;
  value: number;
  onChange: (value: number) => void;
}

/** The film changes its size when the field is left, not with every digit. */
function PixelsField({ name, icon, value, onChange }: PixelsFieldProps) {
  const pending = useRef(value);
  const {
    displayValue,
    onFocus,
    onChange: onType,
    onBlur,
  } = usePropertyDraft({
    displayValue: String(value),
    parse: parsePixels,
    onStartEditing: () => {
      pending.current = value;
    },
    onPreview: (pixels: number) => {
      pending.current = pixels;
    },
    onCommit: () => {
      if (pending.current !== value) onChange(pending.current);
    },
  });
  return (
    <NumberField
      aria-label={name}
      icon={icon}
      value={displayValue}
      {...{ onFocus, onBlur }}
      onChange={onType}
    />
  );
}
