/*
 * Serves the catalogue, price estimates and generation jobs to signed-in users. Starting a job and
 * asking after it both answer with jobs.read, so a page handles one shape.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import { type Route, signedIn } from '../accounts/access.ts';
import type { CreditEstimate } from '../base/records.ts';
import type { Database } from '../store/database.ts';
import { catalogOf, modelNamed, priceOfJob } from './catalog.ts';
import { checkControls } from './controls.ts';
import { JobRequest, type Jobs } from './jobs.ts';
import { Modality } from './model.ts';

/** A page first asks again after a second, so a job that ends sooner is better answered at once. */
const SHORT_JOB_MS = 500;

/**
 * Loose, because the model's own controls come as further query keys, which a plain z.object would
 * strip before checkControls sees them.
 */
const Estimate = z.looseObject({ model_id: z.string(), chars: z.coerce.number().int().min(0).default(0) });

export const generateRoutes = (db: Database, jobs: Jobs): Route[] => [
  signedIn('GET /models', ({ query }) =>
    catalogOf(db, query(z.object({ modality: Modality.default('image') })).modality),
  ),

  signedIn('GET /models/estimate', ({ query }): CreditEstimate => {
    const { model_id, chars, ...sent } = query(Estimate);
    const model = modelNamed(model_id);
    return {
      credits: priceOfJob(db, model, checkControls(model, sent), chars).credits,
      exact: !model.pricedByLetters || chars > 0,
    };
  }),

  signedIn('POST /generate/jobs', async ({ me, body }) => {
    const id = jobs.start(me, body(JobRequest));
    // Whichever wins, the job is read afresh below, so a slow one is reported as it stands. The
    // unref'd timer does not keep the process alive.
    await Promise.race([jobs.ended(id), wait(SHORT_JOB_MS, undefined, { ref: false })]);
    return jobs.read(me, id);
  }),

  signedIn('GET /generate/jobs/:job', ({ me, param }) => jobs.read(me, param('job'))),
];
