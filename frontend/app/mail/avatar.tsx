import { avatarColor, avatarEmoji } from './rules.ts';

export function Avatar({ of, group = false }: { of: string; group?: boolean }) {
  return (
    <span
      className="flex size-10 shrink-0 items-center justify-center rounded-xl text-xl"
      style={{ background: avatarColor(of) }}
      aria-hidden="true"
    >
      {group ? '👥' : avatarEmoji(of)}
    </span>
  );
}
