import type { CreditEstimate, ModelCatalog, ServiceRecord, Workflow, WorkflowEstimate } from './records.ts';
import { call, ServiceError } from './request.ts';

const encode = encodeURIComponent;

export const modelsApi = {
  listModels: (modality = 'image') => call<ModelCatalog>('GET', `/models?modality=${encode(modality)}`),
  estimateCredits: (modelId: string, count: number, duration?: number, chars = 0) =>
    call<CreditEstimate>(
      'GET',
      `/models/estimate?model_id=${encode(modelId)}&count=${count}` +
        (duration ? `&duration=${duration}` : '') +
        (chars ? `&chars=${Math.min(chars, 8000)}` : ''),
    ),
};

export const toolsApi = {
  /** A conversion tool answers `ok` and, when it failed, `error`. */
  async runConvertTool(path: string, form: FormData): Promise<ServiceRecord> {
    const response = await fetch(`/api${path}`, { method: 'POST', body: form });
    const body = await response.json().catch(() => undefined);
    if (!response.ok || body?.ok !== true)
      throw new ServiceError(body?.error || `변환에 실패했습니다 (${response.status})`, response.status);
    return body;
  },
};

const run = (runId: string, step: string) => `/workflows/runs/${encode(runId)}/${step}`;

export const workflowsApi = {
  listWorkflows: () => call<Workflow[]>('GET', '/workflows'),
  getWorkflow: (id: string) => call<Workflow>('GET', `/workflows/${encode(id)}`),
  estimateWorkflow: (id: string) => call<WorkflowEstimate>('GET', `/workflows/${encode(id)}/estimate`),
  upsertWorkflow: (workflow: Omit<Workflow, 'id'>, id = '') =>
    call<{ id: string; truncated?: boolean; detached?: boolean }>(
      id ? 'PUT' : 'POST',
      id ? `/workflows/${encode(id)}` : '/workflows',
      workflow,
    ),
  createWorkflowRun: (workflowId: string, body: object) =>
    call<ServiceRecord>('POST', `/workflows/${encode(workflowId)}/runs`, body),
  listWorkflowRuns: (workflowId: string) =>
    call<{ runs: { id: string; created_at: string; count: number }[] }>(
      'GET',
      `/workflows/${encode(workflowId)}/runs`,
    ),
  getWorkflowRun: (runId: string) => call<ServiceRecord>('GET', `/workflows/runs/${encode(runId)}`),
  updateRunOutputs: (runId: string, set: ServiceRecord | null, drop: string[] | null) =>
    call<ServiceRecord>('POST', run(runId, 'outputs'), { set, drop }),
  commitRunStep: (runId: string, step: number, node_id: string, value: unknown) =>
    call<ServiceRecord>('POST', run(runId, 'commit'), { step, node_id, value }),
  saveRunChat: (runId: string, node_id: string, msgs: object[]) =>
    call<ServiceRecord>('POST', run(runId, 'chat'), { node_id, msgs }),
  replaceRunGraph: (runId: string, nodes: object[]) =>
    call<ServiceRecord>('PUT', run(runId, 'graph'), { nodes }),
};
