import { refuse } from '../base/refusal.ts';
import { MINUTE } from '../base/time.ts';

const MOST = 10;

/** Slows guessing down: ten wrong attempts at one thing within a minute, and no more. */
export class Attempts {
  #recent: { readonly what: string; readonly at: number }[] = [];

  /** An attempt counts as wrong from its start, or many sent at once would all be tried. */
  async make<Found>(
    what: string,
    attempt: () => Found | undefined | Promise<Found | undefined>,
  ): Promise<Found | undefined> {
    const mine = { what, at: Date.now() };
    this.#recent = this.#recent.filter(({ at }) => at > mine.at - MINUTE);
    if (this.#recent.filter((one) => one.what === what).length >= MOST)
      refuse(429, '너무 여러 번 틀렸어요 — 1분 뒤에 다시 시도해 주세요.');
    this.#recent.push(mine);
    const found = await attempt();
    if (found) this.#recent = this.#recent.filter((one) => one !== mine);
    return found;
  }
}
