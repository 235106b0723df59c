/*
 * Gathers the steps that lift a stored project from version 0 to the current one, each step
 * raising the version by one. The steps form a chain: what one of them returns is the input that
 * the next one expects, so their order matters as much as their number. The tests compare the list
 * with `CURRENT_PROJECT_VERSION`, so a new step and a higher number have to come together.
 */
import type { StorageMigration } from './migration.ts';
import { V0toV1Migration } from './v0-to-v1.ts';
import { V1toV2Migration } from './v1-to-v2.ts';
import { V2toV3Migration } from './v2-to-v3.ts';
import { V3toV4Migration } from './v3-to-v4.ts';
import { V4toV5Migration } from './v4-to-v5.ts';
import { V5toV6Migration } from './v5-to-v6.ts';
import { V6toV7Migration } from './v6-to-v7.ts';
import { V7toV8Migration } from './v7-to-v8.ts';
import { V8toV9Migration } from './v8-to-v9.ts';
import { V9toV10Migration } from './v9-to-v10.ts';
import { V10toV11Migration } from './v10-to-v11.ts';
import { V11toV12Migration } from './v11-to-v12.ts';
import { V12toV13Migration } from './v12-to-v13.ts';
import { V13toV14Migration } from './v13-to-v14.ts';
import { V14toV15Migration } from './v14-to-v15.ts';
import { V15toV16Migration } from './v15-to-v16.ts';
import { V16toV17Migration } from './v16-to-v17.ts';
import { V17toV18Migration } from './v17-to-v18.ts';
import { V18toV19Migration } from './v18-to-v19.ts';
import { V19toV20Migration } from './v19-to-v20.ts';
import { V20toV21Migration } from './v20-to-v21.ts';
import { V21toV22Migration } from './v21-to-v22.ts';
import { V22toV23Migration } from './v22-to-v23.ts';
import { V23toV24Migration } from './v23-to-v24.ts';
import { V24toV25Migration } from './v24-to-v25.ts';
import { V25toV26Migration } from './v25-to-v26.ts';
import { V26toV27Migration } from './v26-to-v27.ts';
import { V27toV28Migration } from './v27-to-v28.ts';
import { V28toV29Migration } from './v28-to-v29.ts';
import { V29toV30Migration } from './v29-to-v30.ts';
import { V30toV31Migration } from './v30-to-v31.ts';

/** The stored format of projects. A change of the format adds a step here. */
export const CURRENT_PROJECT_VERSION = 31;

/**
 * The position of a step equals its `from`: `migrations[20]` takes version 20 to 21, and the last
 * entry, at position 30, leads to 31. The tests fetch single steps by this index. A new step
 * therefore belongs at the end; one put in between, left out or swapped would shift or break the
 * chain for every project that is older than that place.
 */
export const migrations: readonly StorageMigration[] = [
  new V0toV1Migration(),
  new V1toV2Migration(),
  new V2toV3Migration(),
  new V3toV4Migration(),
  new V4toV5Migration(),
  new V5toV6Migration(),
  new V6toV7Migration(),
  new V7toV8Migration(),
  new V8toV9Migration(),
  new V9toV10Migration(),
  new V10toV11Migration(),
  new V11toV12Migration(),
  new V12toV13Migration(),
  new V13toV14Migration(),
  new V14toV15Migration(),
  new V15toV16Migration(),
  new V16toV17Migration(),
  new V17toV18Migration(),
  new V18toV19Migration(),
  new V19toV20Migration(),
  new V20toV21Migration(),
  new V21toV22Migration(),
  new V22toV23Migration(),
  new V23toV24Migration(),
  new V24toV25Migration(),
  new V25toV26Migration(),
  new V26toV27Migration(),
  new V27toV28Migration(),
  new V28toV29Migration(),
  new V29toV30Migration(),
  new V30toV31Migration(),
];
