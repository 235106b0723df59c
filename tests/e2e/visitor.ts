import { type BrowserContextOptions, chromium, type Locator, type Page } from 'playwright';
import { expect, inject, onTestFinished } from 'vitest';
import { SIGNUP_CODE } from './setup.ts';

/** For any one step, be it an export on a busy machine. */
export const PATIENCE_MS = 120_000;

const browser = await chromium.connect(inject('browser'));

/** A page of someone who was never here before. Errors that they would not see fail the test too. */
export async function visit(path: string, options: BrowserContextOptions = {}): Promise<Page> {
  const context = await browser.newContext({
    baseURL: inject('origin'),
    viewport: { width: 1440, height: 900 },
    ...options,
  });
  context.setDefaultTimeout(PATIENCE_MS);
  const page = await context.newPage();
  const errors: unknown[] = [];
  page.on('pageerror', (error) => errors.push(error));
  page.on('response', (response) => {
    if (response.status() >= 400) errors.push(`${response.status()} ${response.url()}`);
  });
  onTestFinished(async () => {
    await context.close();
    expect(errors).toEqual([]);
  });
  await page.goto(path);
  return page;
}

/** Gives the page's visitor an account of their own. */
export async function signUp(page: Page): Promise<void> {
  const account = { user_id: `visitor-${crypto.randomUUID().slice(0, 8)}`, password: 'a long password' };
  const answer = await page.request.post('/api/auth/signup', { data: { ...account, code: SIGNUP_CODE } });
  expect(answer.status()).toBe(200);
}

export const press = (place: Pick<Locator, 'getByRole'>, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true }).click();

export async function newUser() {
  const page = await visit('/signup');
  await signUp(page);
  const { user_id } = await (await page.request.get('/api/auth/me')).json();
  return { page, frame: page.frameLocator('iframe:visible'), user_id };
}
