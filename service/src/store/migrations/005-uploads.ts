import type { Database } from '../database.ts';

/** An account keeps its uploads for what will be made with them. With an item go those that it was made with. */
export function releaseUploads(db: Database): void {
  db.script(`
    DROP TRIGGER items_release_files;
    CREATE TRIGGER items_release_files AFTER DELETE ON items BEGIN
      DELETE FROM file_holders WHERE kind = 'accounts' AND holder = old.account
        AND name IN (SELECT name FROM file_holders WHERE kind = 'items' AND holder = old.id);
      DELETE FROM file_holders WHERE kind = 'items' AND holder = old.id;
    END;
  `);
}
