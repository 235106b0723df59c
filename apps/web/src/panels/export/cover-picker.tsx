import { useRef, useSyncExternalStore } from 'react';
import type { CanvasSize } from '../../model/project/types.ts';
import { Button } from '../../ui/button.tsx';
import { Slider } from '../../ui/slider.tsx';
import type { CoverController } from './cover-controller.ts';

/** Of an upright picture. */
const HIGHEST_REM = 20;

interface CoverPickerProps {
  covers: CoverController;
  canvasSize: CanvasSize;
  /** Seconds. */
  duration: number;
  isDisabled: boolean;
}

function formatTime(seconds: number): string {
  const whole = Math.floor(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

export function CoverPicker({ covers, canvasSize, duration, isDisabled }: CoverPickerProps) {
  const cover = useSyncExternalStore(covers.subscribe, covers.getCover);
  const file = useRef<HTMLInputElement>(null);
  const { width, height } = canvasSize;
  return (
    <section aria-label="커버" className="flex flex-col gap-3">
      <h3 className="font-semibold text-sm">커버</h3>
      <div
        className="relative flex items-center justify-center self-center overflow-hidden rounded-lg bg-black text-sm text-white/70"
        style={{
          aspectRatio: `${width} / ${height}`,
          width: `min(100%, ${(HIGHEST_REM * width) / height}rem)`,
        }}
      >
        {cover.picture ? (
          <img src={cover.picture} alt="커버" className="size-full object-contain" />
        ) : (
          <span>{cover.isDrawing ? '커버 만드는 중…' : '커버 없음'}</span>
        )}
        {cover.picture && cover.isDrawing && (
          <span className="absolute top-2 right-2 rounded-sm bg-black/70 px-1.5 py-0.5 text-white text-xs">
            그리는 중…
          </span>
        )}
      </div>
      <p className="flex justify-between text-xs">
        영상에서 장면 고르기
        <span className="text-muted-foreground tabular-nums">
          {cover.isUploaded ? '올린 이미지' : formatTime(cover.seconds)}
        </span>
      </p>
      <Slider
        aria-label="영상에서 장면 고르기"
        aria-valuetext={formatTime(cover.seconds)}
        value={cover.seconds}
        min={0}
        max={Math.max(0.01, duration)}
        step={0.05}
        disabled={isDisabled || duration <= 0}
        onValueChange={covers.aim}
        onValueCommit={covers.drawFrame}
      />
      <div className="flex gap-2">
        <Button variant="outline" size="sm" disabled={isDisabled} onClick={covers.drawPlayhead}>
          재생헤드 장면
        </Button>
        <Button variant="outline" size="sm" disabled={isDisabled} onClick={() => file.current?.click()}>
          이미지 올리기
        </Button>
        <input
          ref={file}
          type="file"
          accept="image/*"
          hidden
          onChange={({ currentTarget }) => {
            const chosen = currentTarget.files?.[0];
            if (chosen) void covers.upload({ file: chosen });
            currentTarget.value = ''; // else the same file can't be chosen again
          }}
        />
      </div>
      <p className="text-muted-foreground text-xs">
        커버는 편집기 미디어와 TAVO 라이브러리의 썸네일로 쓰입니다. 영상 파일 자체에는 들어가지 않습니다.
      </p>
    </section>
  );
}
