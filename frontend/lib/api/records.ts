export type Role = 'user' | 'admin' | 'teacher' | 'viewer';

export interface User {
  user_id: string;
  /** May be empty; pages then show the user id. */
  nickname: string;
  role: Role;
  email?: string;
}

export interface NewUser {
  user_id: string;
  password: string;
  role: Role;
  nickname: string;
  email: string;
  school_id: string;
}

/** Every state but "queued", "running" and "done" is a final failure. */
export interface GenerationJob extends Partial<Omit<GenerationResult, 'outputs'>> {
  job_id: string;
  state: string;
  outputs?: string[];
  error?: string;
}

export interface GenerationResult {
  model_id: string;
  credits: number;
  outputs: string[];
  generation_id?: number;
  predict_time?: number;
}

/** One library item. Outputs are addresses; of texts and notes, the text itself. */
export interface Generation {
  id: number;
  modality: string;
  model_id: string;
  prompt: string;
  params: Record<string, unknown>;
  outputs: string[];
  session_id: string;
  folder_id: number | null;
  workflow_id: string;
  created_at: string;
}

export interface LibraryFolder {
  id: number;
  name: string;
  group_name: string;
  workflow_id: string;
  count: number;
}

export interface ModelControl {
  key: string;
  type: string;
  label: string;
  default?: unknown;
  [field: string]: unknown;
}

export interface Model {
  id: string;
  name: string;
  capabilities: string[];
  ctl?: Record<string, Partial<ModelControl>>;
  cost_unit?: 'char';
  credits?: number;
  cost_exact?: boolean;
  unit_cost_usd?: number;
  duration_snap?: number[];
  used?: number;
}

export interface ModelCatalog {
  controls?: ModelControl[];
  models?: Model[];
}

export interface CreditBalance {
  balance: number;
}

export interface CreditEstimate {
  credits: number;
  exact: boolean;
}

export interface CreditReportRow {
  user_id: string;
  role: Role;
  remaining: number;
  used_by_tab: Record<string, number>;
}

export interface WorkflowEstimate {
  missing: string[];
  enough: boolean;
  credits: number;
  max_credits: number;
  balance: number;
  exact: boolean;
  exempt: boolean;
}

export interface Notice {
  notice_id: string | number;
  message: string;
  created_at: string;
  expires_at?: string;
}

export interface Room {
  room_id: string | number;
  kind: 'dm' | 'group';
  name: string;
  members: { user_id: string; nickname: string }[];
  last_body: string;
  last_at: string;
  unread: number;
}

export interface Workflow {
  id: string;
  name: string;
  emoji?: string;
  builtin?: boolean;
  [field: string]: unknown;
}

/** Records that only one page reads are described there. */
export type ServiceRecord = Record<string, unknown>;
