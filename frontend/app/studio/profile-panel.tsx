import { type FormEvent, useEffect, useState } from 'react';
import { messageOf, studioApi, type User } from '../../lib/api/index.ts';
import { applyTheme, savedTheme, type Theme } from '../../lib/host/appearance.ts';
import { useFocusTrap } from '../../lib/ui/focus-trap.ts';

const THEMES: readonly [Theme, string][] = [
  ['light', '🌕 라이트'],
  ['dark', '🌙 다크'],
  ['', '💻 시스템'],
];

interface ProfilePanelProps {
  user: User;
  credits: { unlimited: boolean; text: string };
  onChange: (user: User) => void;
  onClose: () => void;
}

export function ProfilePanel({ user, credits, onChange, onClose }: ProfilePanelProps) {
  const box = useFocusTrap(onClose);
  const [theme, setTheme] = useState(savedTheme);
  const [nickname, setNickname] = useState(user.nickname);
  const [saving, setSaving] = useState(false);
  const [message, setMessage] = useState('');

  useEffect(() => {
    const onPress = (event: MouseEvent) => {
      // The button that opens the panel also closes it.
      if (!box.current?.parentElement?.contains(event.target as Node)) onClose();
    };
    document.addEventListener('mousedown', onPress);
    addEventListener('blur', onClose);
    return () => {
      document.removeEventListener('mousedown', onPress);
      removeEventListener('blur', onClose);
    };
  }, [box, onClose]);

  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (saving) return;
    const wanted = nickname.trim().slice(0, 20);
    setSaving(true);
    try {
      await studioApi.setNickname(wanted);
      onChange({ ...user, nickname: wanted });
      setMessage('저장했어요');
    } catch (error) {
      setMessage(messageOf(error, '저장 실패'));
    }
    setSaving(false);
  };

  return (
    <div
      ref={box}
      className="absolute top-full right-0 z-40 mt-2 flex w-72 flex-col gap-3 rounded-xl border border-line bg-panel p-4 shadow-2xl"
      role="dialog"
      aria-label="프로필 설정"
    >
      <div className="flex items-center justify-between font-semibold">
        <h3>⚙️ 프로필 설정</h3>
        <button className="btn px-2" type="button" aria-label="닫기" onClick={onClose}>
          ✕
        </button>
      </div>
      <p className="text-soft">
        {user.user_id} · {credits.text}
        {!credits.unlimited && credits.text !== '…' && ' 남음'}
      </p>
      <p className="text-sm font-medium">화면 테마</p>
      <div className="grid grid-cols-3 gap-1">
        {THEMES.map(([value, label]) => (
          <button
            key={value}
            className={`btn border px-1 ${theme === value ? 'chosen border-brand/50' : 'border-line'}`}
            type="button"
            aria-pressed={theme === value}
            onClick={() => {
              applyTheme(value);
              setTheme(value);
            }}
          >
            {label}
          </button>
        ))}
      </div>
      <form className="flex flex-col gap-2" onSubmit={save}>
        <p className="text-sm font-medium">닉네임 변경</p>
        <input
          className="field"
          aria-label="닉네임"
          placeholder="닉네임"
          maxLength={20}
          value={nickname}
          onChange={(event) => setNickname(event.target.value)}
        />
        <button className="btn-main" type="submit" disabled={saving}>
          {saving ? '저장 중…' : '닉네임 저장'}
        </button>
        {message && <output className="text-soft">{message}</output>}
      </form>
    </div>
  );
}
