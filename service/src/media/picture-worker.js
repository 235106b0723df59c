/** Carries out one noted pipeline after the other, for sharp.ts. */
import { constants, setPriority } from 'node:os';
import sharp from 'sharp';

// Whoever waits for a page comes first.
setPriority(constants.priority.PRIORITY_BELOW_NORMAL);

process.on('message', async ([[, start], ...steps]) => {
  try {
    const result = await steps.reduce((picture, [method, args]) => picture[method](...args), sharp(...start));
    process.send?.({ result });
  } catch (error) {
    process.send?.({ error: String(error) });
  }
});

// The service has ended. An ordinary exit would wait for a picture that is being drawn.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'));
