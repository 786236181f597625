// A flow: one trigger, and steps that run one after another. What is stored is read here, on both sides.
import { isObject, parseJson } from '../records/common.ts'

export const SCHEDULES = ['daily', 'weekly', 'monthly'] as const
export type Schedule = (typeof SCHEDULES)[number]
export const FLOW_EVENTS = ['task-completed', 'row-added'] as const
export type FlowEvent = (typeof FLOW_EVENTS)[number]

export type FlowTrigger =
  | { kind: 'manual' }
  /** "hourly" only comes from outside programs; lists show it while it is set. */
  | { kind: 'schedule'; every: Schedule | 'hourly' }
  /** `tableId` narrows "row-added" to one table. */
  | { kind: 'event'; event: FlowEvent; tableId?: string }
  | { kind: 'webhook' }

export const FLOW_STEPS = ['ai-step', 'send-email', 'add-table-row', 'create-task', 'create-knowledge', 'http-request'] as const
export type FlowStepType = (typeof FLOW_STEPS)[number]

/** The texts that a step needs, by its type. In all but the table and the method `{{ai}}` stands for what an earlier step brought. */
export const STEP_FIELDS = {
  'ai-step': { prompt: '' },
  'send-email': { to: '', subject: '', body: '' },
  'add-table-row': { tableId: '' },
  'create-task': { title: '' },
  'create-knowledge': { title: '', body: '' },
  'http-request': { url: '', method: 'POST', headers: '', body: '' },
} as const satisfies Record<FlowStepType, Record<string, string>>
export type StepField = { [T in FlowStepType]: keyof (typeof STEP_FIELDS)[T] }[FlowStepType]

/** Steps of a later version keep their type and say so when they run. */
export type FlowAction = { id: string; type: string } & { [field in StepField]?: string }

export interface FlowStepResult {
  /** Empty for what is said of the whole flow. */
  actionId: string
  type: string
  ok: boolean
  message: string
}
export interface Flow {
  id: string
  title: string
  enabled: boolean
  trigger: FlowTrigger
  actions: FlowAction[]
  lastRunAt: number | null
  lastStatus: 'ok' | 'error' | null
  /** What the last run did, step by step. */
  lastLog: FlowStepResult[]
  /** The step that is being done just now; missing while the flow rests. */
  stepAtWork?: string
  nextRunAt: number | null
  createdAt: number
  updatedAt: number
}
export type FlowPatch = Partial<Pick<Flow, 'title' | 'enabled' | 'trigger' | 'actions'>>
export interface FlowOutcome {
  ok: boolean
  steps: FlowStepResult[]
}

const TRIGGERS: readonly unknown[] = ['manual', 'schedule', 'event', 'webhook'] satisfies FlowTrigger['kind'][]

/** Anything unreadable runs by hand. */
export function readTrigger(value: unknown): FlowTrigger {
  return isObject(value) && TRIGGERS.includes(value.kind) ? (value as FlowTrigger) : { kind: 'manual' }
}
export const parseTrigger = (text: unknown): FlowTrigger => readTrigger(parseJson(text))

export function readActions(value: unknown): FlowAction[] {
  return Array.isArray(value) ? value.filter((one): one is FlowAction => isObject(one)) : []
}
export const parseActions = (text: unknown): FlowAction[] => readActions(parseJson(text))

export function parseLog(text: unknown): FlowStepResult[] {
  const list = parseJson(text)
  return Array.isArray(list) ? list.filter((one): one is FlowStepResult => isObject(one)) : []
}

export const newStep = (type: FlowStepType, id: string): FlowAction => ({ id, type, ...STEP_FIELDS[type] })
/** What these do reaches other services, which may answer with the next event. */
export const leadsOutside = ({ actions }: Pick<Flow, 'actions'>): boolean =>
  actions.some(({ type }) => type === 'send-email' || type === 'http-request')
export const isFlowStep = (type: string): type is FlowStepType => (FLOW_STEPS as readonly string[]).includes(type)
