import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { Protocol } from 'devtools-protocol';
import type { FetchAnswer } from '../types.ts';
import type { Session } from './pipe.ts';

/** A GET with the cookies that the window would send there; what the answer sets, the window gets. */
export async function fetchWithCookies(browser: Session, page: Session, url: string): Promise<FetchAnswer> {
  const { cookies } = await page.send('Network.getCookies', { urls: [url] });
  const header = cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const client = url.startsWith('https:') ? https : http;
    client.get(url, { headers: header ? { Cookie: header } : {} }, resolve).on('error', reject);
  });
  const set = (answer.headers['set-cookie'] ?? []).map((text) => parseCookie(text, url));
  if (set.length > 0) await browser.send('Storage.setCookies', { cookies: set });
  return { status: answer.statusCode ?? 0, headers: answer.headers, body: answer };
}

function parseCookie(text: string, url: string): Protocol.Network.CookieParam {
  const [pair = '', ...rest] = text.split(';').map((part) => part.trim());
  const attributes = Object.fromEntries(
    rest.map((part) => {
      const [name = '', ...value] = part.split('=');
      return [name.toLowerCase(), value.join('=')];
    }),
  );
  const [name = '', ...value] = pair.split('=');
  const age = attributes['max-age'];
  const expires =
    age === undefined ? Date.parse(attributes.expires ?? '') / 1000 : Date.now() / 1000 + Number(age);
  const sameSite = (['Strict', 'Lax', 'None'] as const).find(
    (one) => one.toLowerCase() === attributes.samesite?.toLowerCase(),
  );
  return {
    name,
    value: value.join('='),
    url,
    domain: attributes.domain,
    path: attributes.path,
    secure: 'secure' in attributes,
    httpOnly: 'httponly' in attributes,
    sameSite,
    expires: Number.isFinite(expires) ? expires : undefined,
  };
}
