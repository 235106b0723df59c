import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { connectToPage, newFolder, removeProfile, TEST_FLAGS } from '../../desktop/src/testing.ts';

test('the pages are there whatever starts first, and after a start that was killed', async () => {
  // The service takes the next one. The system lends out none of these to others.
  const port = 20_000 + 2 * (process.pid % 5000);
  const userData = newFolder();
  const env = {
    ...process.env,
    DISPLAY: '',
    WAYLAND_DISPLAY: '',
    TAVO_PORT: String(port),
    TAVO_SERVER: '',
    TAVO_USER_DATA: userData,
    TAVO_CHROMIUM_FLAGS: TEST_FLAGS.join('\n'),
  };
  const launch = (...args: string[]) =>
    spawn(process.execPath, ['tools/launch.mjs', ...args], { env, stdio: 'ignore', detached: true });
  const studio = () =>
    fetch(`http://127.0.0.1:${port}/studio/`, { headers: { Accept: 'text/html' } }).then(
      ({ status }) => status,
      () => 'nobody',
    );

  const first = launch('tavolabs://studio/library');
  const endApplication = () => process.kill(-(first.pid ?? 0)); // it stays in the group of its launcher
  onTestFinished(async () => {
    try {
      endApplication();
    } catch {} // as it should have by now
    await removeProfile(userData);
  });
  await expect.poll(studio).toBe(200);
  expect(await once(launch(), 'exit')).toEqual([0, null]);
  expect(await studio()).toBe(200);

  const window = await connectToPage(userData);
  first.kill('SIGKILL');
  await expect.poll(studio).toBe(503);
  await window.reload();
  await window.getByRole('heading', { name: '네트워크 연결이 안 되어 있어요' }).waitFor();
  const second = launch();
  await expect.poll(() => window.title()).toBe('TAVO LABS Studio');
  expect(await once(launch(), 'exit')).toEqual([0, null]); // by now the second has handed over, too
  endApplication();
  expect(await once(second, 'exit')).toEqual([0, null]);
});
