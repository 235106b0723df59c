export function Spinner() {
  return (
    <output className="flex h-full items-center justify-center" aria-label="불러오는 중">
      <span className="size-8 animate-spin rounded-full border-3 border-line border-t-brand" />
    </output>
  );
}
