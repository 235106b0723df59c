/** The way out of this machine that its own browser takes: through the system's proxy, trusting the system's certificates. */
import { existsSync, readFileSync } from 'node:fs';
import http, { type AgentOptions } from 'node:http';
import https from 'node:https';
import { isIP, isIPv6, type Socket } from 'node:net';
import tls from 'node:tls';

/** The proxies for an address, best first, such as "http://proxy.example:8080"; an empty one is the direct way. */
export type FindProxies = (url: string) => Promise<string[]>;

interface Way extends AgentOptions, tls.ConnectionOptions {
  host: string;
  port: number;
}
type Connect = (way: Way, done?: (error: unknown, socket?: Socket) => void) => Socket | undefined;

/** Waiting connections are given up before a service would close them: a request sent into a closing one is lost. */
const WAITING_MS = 2000;
const PROXY_PATIENCE_MS = 20_000;
const THIS_MACHINE = /^(localhost$|127\.|::1$)/;
/** Where a Linux keeps the certificates that it trusts. */
const BUNDLES = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
];

/** From now on all requests of this process go that way, but for those that name an agent of their own. */
export function goAsBrowser(findProxies: FindProxies): void {
  const options = { keepAlive: true, timeout: WAITING_MS };
  http.globalAgent = throughProxies(new http.Agent(options), findProxies);
  https.globalAgent = throughProxies(new https.Agent(options), findProxies);
}

function throughProxies<Agent extends http.Agent>(agent: Agent, findProxies: FindProxies): Agent {
  const isSecure = agent instanceof https.Agent;
  const own = agent as unknown as { createConnection: Connect };
  const connect = own.createConnection.bind(agent);

  async function open(way: Way): Promise<Socket | undefined> {
    const target = `${isIPv6(way.host) ? `[${way.host}]` : way.host}:${way.port}`;
    let failure: unknown;
    for (const proxy of await findProxies(`${isSecure ? 'https' : 'http'}://${target}/`)) {
      if (!proxy.startsWith('http')) return connect(way); // SOCKS is not spoken here
      try {
        const socket = await openTunnel(new URL(proxy), target);
        return isSecure ? connect({ ...way, socket }) : socket;
      } catch (error) {
        failure = error;
      }
    }
    // Many proxies open tunnels for encrypted lines only.
    if (!isSecure || !failure) return connect(way);
    throw failure;
  }

  own.createConnection = (given, done) => {
    const way = isSecure ? { ...given, secureContext: trustAsSystem() } : given;
    if (THIS_MACHINE.test(way.host)) return connect(way, done);
    open(way).then((socket) => done?.(null, socket), done);
  };
  return agent;
}

/** A connection to the target, which the proxy passes on unread. */
function openTunnel(proxy: URL, target: string): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const { protocol, hostname, port, username, password } = proxy;
    const user = Buffer.from(decodeURIComponent(`${username}:${password}`)).toString('base64');
    const isSecure = protocol === 'https:';
    const host = hostname.replace(/^\[|\]$/g, '');
    const request = (isSecure ? https : http).request({
      agent: false,
      host,
      servername: isIP(host) ? '' : host, // else Node expects the certificate of the target
      port,
      method: 'CONNECT',
      path: target,
      headers: { Host: target, ...(username && { 'Proxy-Authorization': `Basic ${user}` }) },
      timeout: PROXY_PATIENCE_MS,
      ...(isSecure && { secureContext: trustAsSystem() }),
    });
    request.on('timeout', () => request.destroy(Object.assign(new Error('timeout'), { code: 'ETIMEDOUT' })));
    request.on('error', reject);
    request.on('connect', ({ statusCode }, socket) => {
      socket.setTimeout(0);
      if (statusCode === 200) return resolve(socket);
      socket.destroy();
      reject(new Error(`${proxy.host}: HTTP ${statusCode}`));
    });
    request.end();
  });
}

let trusted: tls.SecureContext | undefined;

function trustAsSystem(): tls.SecureContext {
  trusted ??= tls.createSecureContext({ ca: [...new Set(certificates().map((text) => text.trim()))] });
  return trusted;
}

/** Those that Node brings along, and the system's: a school or company may have added its own there. */
function certificates(): string[] {
  // Since Node 22.15.
  const { getCACertificates } = tls as { getCACertificates?(kind: 'default' | 'system'): string[] };
  if (getCACertificates) return [...getCACertificates('default'), ...getCACertificates('system')];
  const { NODE_EXTRA_CA_CERTS = '', SSL_CERT_FILE = BUNDLES.find(existsSync) ?? '' } = process.env;
  const files = [NODE_EXTRA_CA_CERTS, SSL_CERT_FILE].filter(existsSync);
  const own = files.flatMap(
    (file) => readFileSync(file, 'latin1').match(/-----BEGIN .+?-----END .+?-----/gs) ?? [],
  );
  return [...tls.rootCertificates, ...own];
}
