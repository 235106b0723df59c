/** Which addresses a page may have the shell download: with the user's cookies, so none inside their own network. */
import { lookup } from 'node:dns/promises';
import { BlockList, isIP } from 'node:net';
import { LOCAL_ORIGIN, SERVER_ORIGIN } from '../settings.ts';

const INTERNAL = '내부 주소의 파일은 복사할 수 없습니다.';

const IPV4_RANGES = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['224.0.0.0', 3],
] as const;

const PRIVATE = new BlockList();
for (const [start, bits] of IPV4_RANGES) {
  // The list itself knows the form ::ffff:a.b.c.d, but not the one with a further 0.
  PRIVATE.addSubnet(start, bits, 'ipv4');
  PRIVATE.addSubnet(`::ffff:0:${start}`, 96 + bits, 'ipv6');
}
PRIVATE.addSubnet('::', 127, 'ipv6');
PRIVATE.addSubnet('fc00::', 7, 'ipv6');
PRIVATE.addSubnet('fe80::', 10, 'ipv6');

const privateIp = (text: string): boolean =>
  isIP(text) !== 0 && PRIVATE.check(text, isIP(text) === 6 ? 'ipv6' : 'ipv4');

const bareHost = ({ hostname }: URL): string => hostname.replace(/^\[|\]$/g, '');

/** Why this address is refused, by its text alone; empty if it is not. */
export function copyDeniedReason(url: URL): string {
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return '지원하지 않는 주소입니다.';
  if (url.origin === SERVER_ORIGIN || url.origin === LOCAL_ORIGIN) return '';
  const host = bareHost(url);
  return /(^|\.)localhost$/.test(host) || privateIp(host) ? INTERNAL : '';
}

/** The same by what its host's name stands for. A name that can't be looked up fails at the download. */
export async function copyDeniedByDns(url: URL): Promise<string> {
  const host = bareHost(url);
  const found = isIP(host) ? [] : await lookup(host, { all: true }).catch(() => []);
  return found.some(({ address }) => privateIp(address)) ? INTERNAL : '';
}
