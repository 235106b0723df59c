import { type ReactNode, useId } from 'react';
import { LARGEST_LIBRARY_FILE } from '../../media/tavo-bridge.ts';
import type { CanvasSize, Project } from '../../model/project/types.ts';
import { frameRateToFloat } from '../../model/time/frame-rate.ts';
import { Checkbox } from '../../ui/checkbox.tsx';
import { FieldLabelId } from '../../ui/field-name.ts';
import { Input } from '../../ui/input.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/select.tsx';
import { Switch } from '../../ui/switch.tsx';
import { formatBytes, formatMbps } from './format.ts';
import {
  AUDIO_BITRATE_OPTIONS,
  bitrateForQuality,
  CUSTOM_VIDEO_MBPS,
  DEFAULT_AUDIO_BITRATE,
  EXPORT_FORMAT_VALUES,
  EXPORT_QUALITY_VALUES,
  type ExportSettings,
  FORMAT_LABELS,
  FRAME_RATE_CHOICES,
  QUALITY_LABELS,
  RESOLUTION_LABELS,
  RESOLUTION_OPTIONS,
  type Resolution,
} from './settings.ts';

function Row({ label, children }: { label: string; children: ReactNode }) {
  const id = useId();
  return (
    <div className="grid min-h-8 grid-cols-[6.5rem_1fr] items-center gap-3 text-sm">
      <span id={id} className="text-muted-foreground">
        {label}
      </span>
      <div className="flex min-w-0 items-center gap-2">
        <FieldLabelId value={id}>{children}</FieldLabelId>
      </div>
    </div>
  );
}

interface ChoiceProps<Value extends string | number> {
  value: Value;
  options: readonly { readonly value: Value; readonly label: string }[];
  isDisabled: boolean;
  onChange: (value: Value) => void;
}

const Choice = <Value extends string | number>(props: ChoiceProps<Value>) => (
  <Select
    value={String(props.value)}
    disabled={props.isDisabled}
    onValueChange={(text) => {
      const chosen = props.options.find(({ value }) => String(value) === text);
      if (chosen) props.onChange(chosen.value);
    }}
  >
    <SelectTrigger className="h-8 w-full">
      <SelectValue />
    </SelectTrigger>
    <SelectContent>
      {props.options.map(({ value, label }) => (
        <SelectItem key={value} value={String(value)}>
          {label}
        </SelectItem>
      ))}
    </SelectContent>
  </Select>
);

const Heading = ({ children }: { children: ReactNode }) => (
  <h3 className="mt-2 font-semibold text-sm first:mt-0">{children}</h3>
);

const DESTINATIONS = [
  ['toFile', '파일로 내려받기 (브라우저 다운로드 폴더)'],
  ['toMedia', '편집기 미디어에 담기 (자산 패널에 보임)'],
  ['toLibrary', 'TAVO 라이브러리에 저장 (Studio)'],
] as const;

interface SettingsFormProps {
  settings: ExportSettings;
  project: Project;
  sizeAt: (resolution: Resolution) => CanvasSize;
  /** The expected size of the film. */
  bytes: number;
  isDisabled: boolean;
  onChange: (changes: Partial<ExportSettings>) => void;
}

export function SettingsForm(props: SettingsFormProps) {
  const { settings, project, sizeAt, bytes, isDisabled, onChange } = props;
  const { fps } = project.settings;
  const size = sizeAt(settings.resolution);
  const resolutions = RESOLUTION_OPTIONS.map((resolution) => {
    const { width, height } = sizeAt(resolution);
    return { value: resolution, label: `${RESOLUTION_LABELS[resolution]} · ${width}×${height}` };
  });
  const qualities = EXPORT_QUALITY_VALUES.map((quality) => {
    const rate = formatMbps({ bps: bitrateForQuality({ quality, ...size }) });
    return { value: quality, label: `${QUALITY_LABELS[quality]} · ${rate}` };
  });
  const choices = { isDisabled };
  return (
    <section aria-label="설정" className="flex flex-col gap-2">
      <Row label="이름">
        <Input
          size="sm"
          className="h-8"
          value={settings.name}
          disabled={isDisabled}
          onChange={(event) => onChange({ name: event.target.value })}
        />
      </Row>

      <Heading>비디오</Heading>
      <Row label="해상도">
        <Choice
          {...choices}
          value={settings.resolution}
          options={resolutions}
          onChange={(resolution) => onChange({ resolution })}
        />
      </Row>
      <Row label="비트 전송률">
        <Choice
          {...choices}
          value={settings.quality}
          options={[...qualities, { value: 'custom', label: '직접 입력' }]}
          onChange={(quality) => onChange({ quality })}
        />
        {settings.quality === 'custom' && (
          <>
            <Input
              type="number"
              size="sm"
              aria-label="비트 전송률 (Mbps)"
              className="h-8 w-20 shrink-0"
              {...CUSTOM_VIDEO_MBPS}
              step={0.5}
              value={settings.customMbps}
              disabled={isDisabled}
              onChange={(event) => onChange({ customMbps: event.target.value })}
            />
            <span className="shrink-0">Mbps</span>
          </>
        )}
      </Row>
      <Row label="코덱 · 형식">
        <Choice
          {...choices}
          value={settings.format}
          options={EXPORT_FORMAT_VALUES.map((value) => ({
            value,
            label: `${FORMAT_LABELS[value].codec} · ${FORMAT_LABELS[value].format}`,
          }))}
          onChange={(format) => onChange({ format })}
        />
      </Row>
      <Row label="프레임 속도">
        <Choice
          {...choices}
          value={settings.frameRate}
          options={FRAME_RATE_CHOICES.map((value) => ({
            value,
            label: value === 'project' ? `프로젝트 (${Math.round(frameRateToFloat(fps))}fps)` : `${value}fps`,
          }))}
          onChange={(frameRate) => onChange({ frameRate })}
        />
      </Row>
      <Row label="컬러 공간">Rec. 709 SDR</Row>

      <Heading>오디오</Heading>
      <Row label="오디오">
        <Switch
          checked={settings.includeAudio}
          disabled={isDisabled}
          onCheckedChange={(includeAudio) => onChange({ includeAudio })}
        />
        {settings.includeAudio ? '포함' : '빼기'}
      </Row>
      {settings.includeAudio && (
        <Row label="비트 전송률">
          <Choice
            {...choices}
            value={settings.audioBitrate}
            options={AUDIO_BITRATE_OPTIONS.map((value) => ({
              value,
              label: `${value / 1000} kbps${value === DEFAULT_AUDIO_BITRATE ? ' (추천)' : ''}`,
            }))}
            onChange={(audioBitrate) => onChange({ audioBitrate })}
          />
        </Row>
      )}

      <hr className="my-2" />
      <Heading>내보낸 뒤</Heading>
      {DESTINATIONS.map(([setting, label]) => (
        <label
          key={setting}
          htmlFor={`export-${setting}`}
          className="flex min-h-7 cursor-pointer items-center gap-2 text-sm"
        >
          <Checkbox
            id={`export-${setting}`}
            checked={settings[setting]}
            disabled={isDisabled}
            onCheckedChange={(isOn) => onChange({ [setting]: isOn === true })}
          />
          {label}
        </label>
      ))}
      {settings.toLibrary && bytes > LARGEST_LIBRARY_FILE && (
        <p role="status" className="text-destructive text-xs">
          TAVO 라이브러리는 {formatBytes({ bytes: LARGEST_LIBRARY_FILE })}까지 받아요. 이 영상은 약{' '}
          {formatBytes({ bytes })}라서 저장되지 않을 수 있어요.
        </p>
      )}
    </section>
  );
}
