import type { Database } from '../database.ts';

/** A view through a user's account ends with the operator's own. Whose the open ones are was not recorded. */
export function nameViewers(db: Database): void {
  db.script(`
    DELETE FROM sessions WHERE view_only;
    ALTER TABLE sessions DROP COLUMN view_only;
    ALTER TABLE sessions ADD COLUMN viewer INTEGER REFERENCES accounts ON DELETE CASCADE;
  `);
}
