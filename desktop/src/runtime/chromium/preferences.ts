import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** What a browser would offer over its pages, and an application does not. */
const FIRST_PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  intl: { selected_languages: 'ko-KR,ko,en-US,en' },
};

type Preferences = Record<string, unknown>;

const DURABLE_ORIGINS = ['profile', 'content_settings', 'exceptions', 'durable_storage'];
const ALLOW = 1;

/**
 * To be called before each start. When the disk runs low, Chromium deletes all that an origin has stored, unless it is
 * listed as durable here: neither the page nor the debugging pipe can grant that.
 */
export function writePreferences(profile: string, durableOrigin: string): void {
  const folder = join(profile, 'Default');
  const file = join(folder, 'Preferences');
  const preferences: Preferences = readPreferences(file) ?? structuredClone(FIRST_PREFERENCES);
  const grant = [...DURABLE_ORIGINS, `${durableOrigin},*`].reduce(openSection, preferences);
  if (grant.setting === ALLOW) return;
  grant.setting = ALLOW;
  mkdirSync(folder, { recursive: true });
  // Beside it first: a full disk must not leave half a file.
  writeFileSync(`${file}.new`, JSON.stringify(preferences));
  renameSync(`${file}.new`, file);
}

const isSection = (value: unknown): value is Preferences =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function openSection(parent: Preferences, name: string): Preferences {
  const known = parent[name];
  const section = isSection(known) ? known : {};
  parent[name] = section;
  return section;
}

/** Null where there are none yet, or damaged ones, which Chromium would discard too. */
function readPreferences(file: string): Preferences | null {
  try {
    const preferences: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return isSection(preferences) ? preferences : null;
  } catch {
    return null;
  }
}
