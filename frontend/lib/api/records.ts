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
  /** "text", "enum", "int", "float", "bool", "image" or "images"; any other is not drawn. */
  type: string;
  label: string;
  hint?: string;
  options?: string[];
  default?: unknown;
  min?: number;
  max?: number;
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

export interface CreditPricing {
  margin: number;
  /** Won for a US dollar. */
  exchange_rate: number;
  won_per_credit?: number;
  exchange_updated: string | null;
  features: Record<string, { label: string; unit: string; api_usd: number }>;
}

export interface CostGuardState {
  today_usd: number;
  /** 0 sets no line. */
  alert_usd: number;
  percent?: number | null;
  /** The day counted, in UTC. */
  date: string;
  generation_enabled: boolean;
}

export interface ApiCallRecord {
  created_at: string;
  user_id: string;
  role: Role;
  model_id: string;
  /** What was billed in the end: 0 for those who pay nothing, and after a refund. */
  credits: number;
  cost_usd: number;
  ok: boolean;
  error?: string;
}

export interface CostFigures {
  calls: number;
  fails: number;
  cost_usd: number;
  credits: number;
  loss_won: number;
  exempt_won: number;
  profit_won: number;
}

export interface CostTotals extends CostFigures {
  rate: number;
}

export interface ModelCost extends CostFigures {
  model_id: string;
  exact: boolean;
}

export interface CostReportData {
  total: CostTotals;
  models: ModelCost[];
}

export interface ConvertResult {
  ok: true;
  download_name: string;
  /** Below "/api". */
  download_url: string;
  stored: string;
  note: string;
}

/** The first pages of a PDF as pictures, each a path below "/api". */
export interface PdfPages {
  ok: true;
  pages: string[];
  total: number;
}

export interface InviteCode {
  code: string;
  note: string;
  used_by?: string;
  used_at?: string;
}

export interface Notice {
  notice_id: number;
  message: string;
  created_at: string;
  /** Without it, the notice stays until it is taken down. */
  expires_at?: string;
}

export interface MaintenanceWindow {
  id: number;
  scheduled_at: string;
  message: string;
  status: string;
}

export interface SupportTicket {
  ticket_id: number;
  user_id: string;
  subject: string;
  message: string;
  reply: string;
  status: 'open' | 'answered';
  created_at: string;
}

export interface Contact {
  user_id: string;
  nickname: string;
  role: Role;
}

export interface Room {
  room_id: number;
  kind: 'dm' | 'group';
  name: string;
  members: { user_id: string; nickname: string }[];
  last_body: string;
  last_at: string;
  unread: number;
}

export interface MessageAttachment {
  /** Only "generation" is shown. */
  type: string;
  modality: string;
  outputs: string[];
  prompt: string;
  model_id: string;
}

export interface RoomMessage {
  /** Rises in the order in which messages were stored. */
  msg_id: number;
  sender_id: string;
  sender_nickname: string;
  body: string;
  created_at: string;
  attachment?: MessageAttachment;
}

export type NodeType = 'text' | 'image' | 'video' | 'audio';

export interface WorkflowNode {
  id: string;
  type: NodeType;
  /** Absent on a node that generates. */
  source?: 'asset' | 'youtube';
  value?: string;
  model?: string;
  prompt: string;
  params?: Record<string, unknown>;
  pos?: { x: number; y: number; w?: number; h?: number };
  /** The library session of a text node's chat. */
  sid?: string;
  /** When the node was added or its result last cleared, as a mark: see `lib/runs/marks.ts`. */
  since?: string | number;
  /** When the result that it holds was asked for or chosen, in milliseconds: see `lib/runs/told.ts`. */
  told?: number;
  from?: { wf: string; node: string; name?: string };
}

export interface WorkflowGraph {
  inputs?: unknown[];
  nodes: WorkflowNode[];
}

/** An address or a text; of a list, the first element counts. */
export type NodeValue = string | string[];
export type NodeChat = { role: 'user' | 'assistant'; content: string }[];
export type NodeState = 'done' | 'failed' | 'stopped';

/** What is saved of a workflow. */
export interface WorkflowDraft {
  name: string;
  description: string;
  emoji: string;
  graph: WorkflowGraph;
  outputs?: Record<string, NodeValue>;
  chats?: Record<string, NodeChat>;
  states?: Record<string, NodeState>;
}

export interface Workflow extends WorkflowDraft {
  /** "wf_…" of the built-in ones, else "u" and digits; empty until it is saved. */
  id: string;
  builtin: boolean;
  category?: string;
  gradient?: string;
  author?: string;
  price?: number;
}

export interface SavedWorkflow {
  id: string;
  /** Nodes whose value was cut. */
  truncated: string[];
  /** Results of removed nodes, which are plain library items now. */
  detached: number;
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

export interface NewWorkflowRun {
  run_id: string;
  mode: string;
  folder: number | null;
  graph: WorkflowGraph;
  outputs: Record<string, NodeValue>;
}

export interface WorkflowRun {
  wf: string;
  outputs: Record<string, NodeValue>;
  /** Steps committed, and so the index of the next. */
  done: number;
  graph: { nodes: WorkflowNode[] };
  chats: Record<string, NodeChat | { at: number; msgs: NodeChat }>;
  state: string;
  /** "canvas" for a round that the Canvas drives, empty for one that the tools walk. */
  mode: string;
  folder: number | null;
  created_at: string;
  updated_at: string;
  truncated?: string[];
}

export interface WorkflowRunRow {
  id: string;
  created_at: string;
  /** The library items that it made. */
  count: number;
}
