import { authApi, creditsApi, settingsApi, usersApi } from './accounts.ts';
import { maintenanceApi, messagesApi, noticesApi, socialApi, supportApi } from './community.ts';
import { generationsApi } from './generations.ts';
import { jobsApi } from './jobs.ts';
import { modelsApi, toolsApi, workflowsApi } from './making.ts';
import { uploadsApi } from './uploads.ts';

/** The one client of the service: an operation for each thing that a page may ask. */
export const studioApi = {
  ...authApi,
  ...usersApi,
  ...settingsApi,
  ...creditsApi,
  ...noticesApi,
  ...messagesApi,
  ...maintenanceApi,
  ...supportApi,
  ...modelsApi,
  ...uploadsApi,
  ...generationsApi,
  ...jobsApi,
  ...toolsApi,
  ...workflowsApi,
  ...socialApi,
};

export { EndlessJob, FailedJob, newIdempotencyKey, type StartJob } from './jobs.ts';
export type * from './records.ts';
export {
  adminFetch,
  doubtOf,
  isFinal,
  isRefusal,
  isUnanswered,
  messageOf,
  NoAnswer,
  reasonOf,
  ServiceError,
  statusOf,
} from './request.ts';
