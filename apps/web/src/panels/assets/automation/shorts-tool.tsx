/*
 * Offers the options for cutting short vertical scenes out of one video clip, and starts the run.
 * The row only opens and closes the options; the button inside them starts the work, with the
 * picked clip and the options put together on each render. Progress comes from the speech steps
 * shared with captions, and a captions run keeps this one from starting.
 */
import { Smartphone } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ClipToolInput } from '../../../automation/clip-job.ts';
import { DEFAULT_SHORTS_OPTIONS } from '../../../automation/shorts/build-shorts.ts';
import { warmUpFaceDetector } from '../../../automation/shorts/face-detector.ts';
import { runShorts } from '../../../automation/shorts/run-shorts.ts';
import { useSpeechSteps } from '../../../automation/tool-runs.ts';
import { Switch } from '../../../ui/switch.tsx';
import { Choice } from './choice.tsx';
import { RunButton } from './run-button.tsx';
import { hintFor, ToolRow } from './tool-row.tsx';

/**
 * Choice works with strings, so the counts become keys such as "3" with the name "3개". JavaScript
 * lists whole-number keys in ascending order whatever order they were added in, so the list would
 * not keep another order.
 */
const COUNTS = Object.fromEntries([1, 2, 3, 5, 8].map((count) => [count, `${count}개`]));
const LENGTH_NAMES = { short: '짧게 (15~30초)', normal: '보통 (30~60초)', long: '길게 (45~90초)' };
/**
 * Has the same keys as LENGTH_NAMES, and the numbers must agree with the texts there. The ranges
 * overlap: a piece of 50 seconds fits both normal and long.
 */
const LENGTHS = {
  short: { minSeconds: 15, maxSeconds: 30 },
  normal: { minSeconds: 30, maxSeconds: 60 },
  long: { minSeconds: 45, maxSeconds: 90 },
};
const LANGUAGES = { ko: '한국어', en: '영어', auto: '자동 감지' };

export function ShortsTool({ picked }: { picked: ClipToolInput | null }) {
  const [isOpen, setIsOpen] = useState(false);
  // Kept as a string for Choice and turned back into a number in options.
  const [count, setCount] = useState(String(DEFAULT_SHORTS_OPTIONS.count));
  const [length, setLength] = useState<keyof typeof LENGTHS>('normal');
  const [language, setLanguage] = useState(DEFAULT_SHORTS_OPTIONS.language);
  const [vertical, setVertical] = useState(DEFAULT_SHORTS_OPTIONS.vertical);
  const { shorts: step, captions } = useSpeechSteps();
  // With nothing picked the row can still be opened to look at the options, but the button inside
  // stays disabled.
  const isWrongClip = picked !== null && picked.element.type !== 'video';
  // Later spreads win, so the choices made here replace the defaults. With normal and "3" chosen,
  // minSeconds is 30, maxSeconds 60 and count 3; options not offered here keep their default.
  const options = { ...DEFAULT_SHORTS_OPTIONS, ...LENGTHS[length], count: Number(count), language, vertical };

  // Prepares the face detector once the options are open with vertical on, so that this doesn't
  // have to wait for the run. A closed row, or vertical switched off, doesn't ask for it.
  useEffect(() => {
    if (isOpen && vertical) warmUpFaceDetector();
  }, [isOpen, vertical]);

  // A run makes the row busy but doesn't disable it, so the options can be opened and closed
  // meanwhile.
  return (
    <ToolRow
      icon={Smartphone}
      title={step ? '숏폼 만드는 중…' : '숏폼 만들기'}
      description="긴 영상에서 재밌는 구간을 골라 세로 숏폼 장면으로"
      hint={isWrongClip ? hintFor('영상') : undefined}
      busy={step !== null}
      disabled={isWrongClip}
      expanded={isOpen}
      onClick={() => setIsOpen(!isOpen)}
    >
      {isOpen && (
        <div
          data-tavo-shorts-options
          className="flex flex-col gap-3 border-t p-3 text-muted-foreground text-xs"
        >
          <div className="grid grid-cols-[auto_minmax(0,1fr)] items-center gap-2 [&_button]:text-foreground">
            <span>개수</span>
            <Choice label="개수" names={COUNTS} value={count} onChange={setCount} />
            <span>길이</span>
            <Choice label="길이" names={LENGTH_NAMES} value={length} onChange={setLength} />
            <span>말 언어</span>
            <Choice label="말 언어" names={LANGUAGES} value={language} onChange={setLanguage} />
            <span>세로 9:16</span>
            <span className="flex flex-wrap items-center gap-2">
              <Switch
                aria-label="세로 9:16 으로 바꾸고 얼굴 따라 채우기"
                checked={vertical}
                onCheckedChange={setVertical}
              />
              세로로 꽉 채움
            </span>
          </div>
          <p>
            자막이 이미 있으면 그 글로, 없으면 받아써서 고릅니다. 구간마다 새 장면이 생기고 원본 장면은
            그대로예요.
          </p>
          <RunButton
            step={step}
            disabled={!picked || isWrongClip || captions !== null}
            onClick={() => picked && runShorts({ ...picked, options })}
          >
            숏폼 만들기
          </RunButton>
        </div>
      )}
    </ToolRow>
  );
}
