export interface BoxBounds {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The rubber band, drawn inside a positioned container. */
export const SelectionBox = ({ bounds }: { bounds: BoxBounds | null }) =>
  bounds && (
    <div
      className="pointer-events-none absolute z-50 border border-foreground/50 bg-foreground/5"
      style={{ ...bounds }}
    />
  );
