const PATHS = {
  '⧉': 'M1.5 1.5h8v8h-8zM4.5 4.5h8v8h-8z',
  '⛶': 'M1.5 5V1.5H5M9 1.5h3.5V5M12.5 9v3.5H9M5 12.5H1.5V9',
};

/** A sign that is drawn, since many systems have no font that holds it. */
export function Sign({ of }: { of: keyof typeof PATHS }) {
  return (
    <span className="relative">
      <svg
        className="inline size-[1em] fill-none stroke-current align-[-0.12em]"
        viewBox="0 0 14 14"
        aria-hidden="true"
      >
        <path d={PATHS[of]} strokeLinejoin="round" />
      </svg>
      <span className="sr-only">{of}</span>
    </span>
  );
}
