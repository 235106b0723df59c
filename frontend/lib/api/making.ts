import type {
  ConvertResult,
  CreditEstimate,
  ModelCatalog,
  NewWorkflowRun,
  NodeChat,
  NodeValue,
  SavedWorkflow,
  Workflow,
  WorkflowDraft,
  WorkflowEstimate,
  WorkflowNode,
  WorkflowRun,
  WorkflowRunRow,
} from './records.ts';
import { call, fetchWhole, ServiceError } from './request.ts';

const encode = encodeURIComponent;

export const modelsApi = {
  async listModels(modality = 'image'): Promise<ModelCatalog> {
    const { models = [], ...rest } = await call<ModelCatalog>('GET', `/models?modality=${encode(modality)}`);
    // One that doesn't say what it takes is given a prompt.
    return {
      ...rest,
      models: models.map((model) => ({ ...model, capabilities: model.capabilities ?? ['prompt'] })),
    };
  },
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
  async runConvertTool(path: string, form: FormData): Promise<ConvertResult> {
    const response = await fetchWhole(`/api${path}`, { method: 'POST', body: form });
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
  upsertWorkflow: (workflow: WorkflowDraft, id = '') =>
    call<SavedWorkflow>(id ? 'PUT' : 'POST', id ? `/workflows/${encode(id)}` : '/workflows', workflow),
  createWorkflowRun: (workflowId: string, body: NewWorkflowRun) =>
    call<WorkflowRun>('POST', `/workflows/${encode(workflowId)}/runs`, body),
  listWorkflowRuns: (workflowId: string) =>
    call<{ runs: WorkflowRunRow[] }>('GET', `/workflows/${encode(workflowId)}/runs`),
  getWorkflowRun: (runId: string) => call<WorkflowRun>('GET', `/workflows/runs/${encode(runId)}`),
  updateRunOutputs: (runId: string, set: Record<string, NodeValue> | null, drop: string[] | null) =>
    call<WorkflowRun>('POST', run(runId, 'outputs'), { set, drop }),
  commitRunStep: (runId: string, step: number, node_id: string, value: NodeValue) =>
    call<WorkflowRun>('POST', run(runId, 'commit'), { step, node_id, value }),
  saveRunChat: (runId: string, node_id: string, msgs: NodeChat) =>
    call<WorkflowRun>('POST', run(runId, 'chat'), { node_id, msgs }),
  replaceRunGraph: (runId: string, nodes: readonly WorkflowNode[]) =>
    call<WorkflowRun>('PUT', run(runId, 'graph'), { nodes }),
};
