import { beforeEach, expect, test, vi } from 'vitest';
import { buildOpenUrl, forwardParams, isSafeOpenUrl } from './open-request.ts';

const ORIGIN = 'http://127.0.0.1:42117';

beforeEach(() => {
  const kept = new Map<string, string>();
  vi.stubGlobal('location', { origin: ORIGIN });
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  });
});

test.each([
  [`${ORIGIN}/x`, true],
  ['https://cdn.example.com/a.png', true],
  ['https://172.32.0.1/', true],
  ['/a.png', false],
  ['http://cdn.example.com/', false],
  ['https://10.0.0.1/', false],
  ['https://2130706433/', false],
  ['https://0x7f.1/', false],
  ['https://[::1]/', false],
  ['https://LOCALHOST/', false],
  ['https://user@192.168.0.1/', false],
  [`https://a.example/${'a'.repeat(1500)}`, false],
])('isSafeOpenUrl(%s) is %s', (address, safe) => {
  expect(isSafeOpenUrl(address)).toBe(safe);
});

test.each([
  [{ app: 'image', prompt: 'x'.repeat(3000) }, `/studio/image?prompt=${'x'.repeat(2000)}`],
  [{ app: 'canvas', node: 'n1' }, undefined],
  [{ app: 'canvas', runId: 'r1', wf: 'wf_a' }, '/studio/canvas?wf=wf_a&rid=r1'],
  [{ app: 'tools', src: 'ftp://a.example/x' }, undefined],
  [{ app: 'video', step: 100, params: {} }, undefined],
  [{ app: 'video', step: 7, params: { n: 1 } }, '/studio/video?step=7&np=%7B%22n%22%3A1%7D'],
  [{ app: 'video', reuse: '3' }, '/studio/video?reuse=3'],
  [{ app: 'nowhere', prompt: 'x' }, undefined],
])('buildOpenUrl %#', (request, address) => {
  expect(buildOpenUrl(request)).toBe(address);
});

test('only a run that this tab asked for reaches a tool, and only once', () => {
  const own = buildOpenUrl({ app: 'video', prompt: '바다', run: true }) ?? '';
  expect(forwardParams(new URL(own, ORIGIN).searchParams)).toMatch(
    /^&prompt=%EB%B0%94%EB%8B%A4&run=1&rk=\w+$/,
  );
  expect(forwardParams(new URL(own, ORIGIN).searchParams)).toBe('&prompt=%EB%B0%94%EB%8B%A4');
  expect(forwardParams(new URLSearchParams('prompt=x&run=1&rk=abc&other=1'))).toBe('&prompt=x');
});

test.each([
  ['s_k3x9', true],
  ['s_tool_7f3a', true],
  ['wr_k3x9_n2', true],
  ['s_other_7f3a', false],
  ['k3x9', false],
])('the session %s reaches a tool: %s', (session, passes) => {
  expect(forwardParams(new URLSearchParams({ rsid: session }))).toBe(passes ? `&rsid=${session}` : '');
});
