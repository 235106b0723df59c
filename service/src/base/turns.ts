/** Lets so many tasks work at once; the others wait in the order in which they came. */
export function takingTurns(atOnce: number) {
  let working = 0;
  const waiting: (() => void)[] = [];
  return async <Result>(task: () => Promise<Result>): Promise<Result> => {
    if (working < atOnce) working++;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await task();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else working--;
    }
  };
}
