/** The proxy that the environment names for an address, which Chromium takes too; empty if it names none. */
export function proxyFromEnvironment(url: string): string {
  const { protocol, hostname } = new URL(url);
  const read = (name: string) => process.env[name] || process.env[name.toUpperCase()] || '';
  const spared = read('no_proxy')
    .split(/[\s,]+/)
    .filter(Boolean);
  if (spared.some((rule) => rule === '*' || `.${hostname}`.endsWith(`.${rule.replace(/^\*?\./, '')}`)))
    return '';
  const proxy = read(`${protocol.slice(0, -1)}_proxy`) || read('all_proxy');
  return proxy.includes('://') || !proxy ? proxy : `http://${proxy}`;
}
