import { ArrowLeft } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { preferencesStorage } from '../../lib/preferences-storage.ts';
import { Button } from '../../ui/button.tsx';

const NARROWEST = 1024;
const ACKNOWLEDGED = 'mobile-acknowledged';

/** Warns once on a window too narrow for the editor; decides when it is first shown. */
export function MobileGate({ children }: { children: ReactNode }) {
  const [isShut, setIsShut] = useState(
    () => window.innerWidth < NARROWEST && preferencesStorage.getItem(ACKNOWLEDGED) !== 'true',
  );
  if (!isShut) return children;
  const pass = () => {
    preferencesStorage.setItem(ACKNOWLEDGED, 'true');
    setIsShut(false);
  };
  return (
    <main className="flex min-h-dvh flex-col items-center justify-center gap-4 p-6 text-center">
      <Button variant="text" className="absolute top-5 left-5" onClick={() => window.history.back()}>
        <ArrowLeft />
        뒤로
      </Button>
      <h1 className="font-semibold text-xl">아직은 데스크톱에서만</h1>
      <p className="max-w-sm text-muted-foreground text-sm">
        영상 편집기는 휴대폰·태블릿에 맞춰져 있지 않아 화면이 깨질 수 있습니다. 데스크톱에서 열어 주세요.
      </p>
      <Button variant="outline" onClick={pass}>
        그래도 볼래요
      </Button>
    </main>
  );
}
