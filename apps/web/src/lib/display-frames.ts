/** Lets the page show what it has before heavy work begins. A hidden window shows no frames: there the timer goes on. */
export const twoDisplayFrames = (): Promise<void> =>
  new Promise((resolve) => {
    setTimeout(resolve, 100);
    requestAnimationFrame(() => requestAnimationFrame(() => resolve()));
  });
