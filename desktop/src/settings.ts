/** Settings of one run: read from the environment once, then fixed. */

export const USUAL_PORT = 42117;
/** Cookies and the pages' storage belong to the origin: another port signs the user out and hides their projects. */
export const PORT = Number(process.env.TAVO_PORT) || USUAL_PORT;
export const LOCAL_HOST = `127.0.0.1:${PORT}`;
export const LOCAL_ORIGIN = `http://${LOCAL_HOST}`;

/** The service behind the window. A release build fills in TAVO_PUBLIC_SERVER; TAVO_SERVER goes before it. */
export const SERVER_ORIGIN = originOf(
  process.env.TAVO_SERVER || process.env.TAVO_PUBLIC_SERVER || 'http://127.0.0.1:42118',
);

function originOf(address: string): string {
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address)) {
    throw new Error(`TAVO_SERVER must be an address such as https://example.com, not "${address}".`);
  }
  return new URL(address).origin;
}
