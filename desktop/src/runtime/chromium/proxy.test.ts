import { expect, test, vi } from 'vitest';
import { proxyFromEnvironment } from './proxy.ts';

test.each([
  [{ https_proxy: 'proxy.test:8080' }, 'http://proxy.test:8080'],
  [{ HTTPS_PROXY: 'http://me:key@proxy.test', NO_PROXY: 'else.test, name' }, 'http://me:key@proxy.test'],
  [{ all_proxy: 'http://proxy.test', no_proxy: '.school.test' }, ''],
  [{ all_proxy: 'http://proxy.test', no_proxy: 'x,school.test' }, ''],
  [{ all_proxy: 'http://proxy.test', no_proxy: '*' }, ''],
  [{ http_proxy: 'http://proxy.test' }, ''],
])('%o', (environment, proxy) => {
  for (const name of ['http_proxy', 'https_proxy', 'all_proxy', 'no_proxy']) {
    vi.stubEnv(name, '');
    vi.stubEnv(name.toUpperCase(), '');
  }
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  expect(proxyFromEnvironment('https://tavo.school.test/x')).toBe(proxy);
});
