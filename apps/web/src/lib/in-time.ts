/** The outcome, or `otherwise` when it takes longer: nobody waits without end. The work itself goes on. */
export function inTime<Result, Otherwise>(
  work: Promise<Result>,
  { milliseconds, otherwise }: { milliseconds: number; otherwise: Otherwise },
): Promise<Result | Otherwise> {
  let timer: ReturnType<typeof setTimeout>;
  const patience = new Promise<Otherwise>((resolve) => {
    timer = setTimeout(() => resolve(otherwise), milliseconds);
  });
  return Promise.race([work, patience]).finally(() => clearTimeout(timer));
}
