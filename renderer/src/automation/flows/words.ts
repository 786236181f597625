// How triggers and steps are called.
import type { Flow, FlowEvent, FlowStepType, FlowTrigger, Schedule, StepField } from '../../../../shared/automation/flows.ts'
import type { Tone } from '../../lib/kit/tones.ts'

export type TriggerChoice = 'manual' | 'hourly' | Schedule | FlowEvent | 'webhook'

interface TriggerWords {
  value: TriggerChoice
  label: string
  trigger: FlowTrigger
  short: string
  /** Offered only while it is chosen: nobody sets it here. */
  isRare?: true
}
export const TRIGGER_CHOICES: readonly TriggerWords[] = [
  { value: 'manual', label: 'I run it manually', trigger: { kind: 'manual' }, short: 'by hand' },
  { value: 'hourly', label: 'Every hour', trigger: { kind: 'schedule', every: 'hourly' }, short: 'every hour', isRare: true },
  { value: 'daily', label: 'Every day', trigger: { kind: 'schedule', every: 'daily' }, short: 'every day' },
  { value: 'weekly', label: 'Every week', trigger: { kind: 'schedule', every: 'weekly' }, short: 'every week' },
  { value: 'monthly', label: 'Every month', trigger: { kind: 'schedule', every: 'monthly' }, short: 'every month' },
  {
    value: 'task-completed',
    label: 'A desk or task is done',
    trigger: { kind: 'event', event: 'task-completed' },
    short: 'when a task is done',
  },
  {
    value: 'row-added',
    label: 'A row is added to any table',
    trigger: { kind: 'event', event: 'row-added' },
    short: 'when any table gets a row',
  },
  { value: 'webhook', label: 'When a webhook is called', trigger: { kind: 'webhook' }, short: 'when a webhook is called' },
]

export function choiceOf(trigger: FlowTrigger): TriggerChoice {
  if (trigger.kind === 'schedule') return trigger.every
  return trigger.kind === 'event' ? trigger.event : trigger.kind
}
/** Other programs may have set one up for a single table. */
export const tableOf = (trigger: FlowTrigger): string | undefined => (trigger.kind === 'event' ? trigger.tableId : undefined)
export const describeTrigger = ({ trigger }: Pick<Flow, 'trigger'>): string =>
  ((tableOf(trigger) && 'when one table gets a row') || TRIGGER_CHOICES.find(({ value }) => value === choiceOf(trigger))?.short) ??
  'by hand'

interface FieldWords {
  label: string
  placeholder: string
  /** Lines; more than one wraps. */
  rows?: number
  /** Without it the step cannot do its work. */
  isNeeded?: true
  /** Stands there in its place once the step has failed. */
  missing?: string
}
interface StepWords {
  label: string
  /** On the button that adds it. */
  short: string
  icon: string
  tone: Tone
  /** In their order. Tables and methods are chosen, not typed. */
  fields: Partial<Record<StepField, FieldWords>>
}

export const STEP_WORDS: Readonly<Record<FlowStepType, StepWords>> = {
  'ai-step': {
    label: 'Ask AI',
    short: 'Ask AI',
    icon: 'auto_awesome',
    tone: 'violet',
    fields: {
      prompt: {
        label: 'Prompt',
        placeholder: 'Prompt for the AI. Its output is reusable as {{ai}} in later steps.',
        rows: 2,
        isNeeded: true,
      },
    },
  },
  'send-email': {
    label: 'Send an email',
    short: 'Email',
    icon: 'mail',
    tone: 'rose',
    fields: {
      to: { label: 'To', placeholder: 'ann@example.com, bo@example.com', isNeeded: true, missing: 'nobody yet' },
      subject: { label: 'Subject', placeholder: 'Subject' },
      body: { label: 'Body', placeholder: 'Body (use {{ai}} to insert an AI step output)', rows: 2 },
    },
  },
  'add-table-row': {
    label: 'Add a table row',
    short: 'Row',
    icon: 'table_chart',
    tone: 'cyan',
    fields: { tableId: { label: 'Table', placeholder: 'Choose a table…', isNeeded: true } },
  },
  'create-task': {
    label: 'Create a desk',
    short: 'Desk',
    icon: 'desk',
    tone: 'sky',
    fields: { title: { label: 'Title', placeholder: 'Desk title' } },
  },
  'create-knowledge': {
    label: 'Add knowledge',
    short: 'Knowledge',
    icon: 'neurology',
    tone: 'indigo',
    fields: {
      title: { label: 'Title', placeholder: 'Entry title' },
      body: { label: 'Body', placeholder: 'Entry body (use {{ai}} to insert an AI step output)', rows: 2 },
    },
  },
  'http-request': {
    label: 'Send a request',
    short: 'Request',
    icon: 'http',
    tone: 'stone',
    fields: {
      method: { label: 'Method', placeholder: '' },
      url: { label: 'URL', placeholder: 'https://chat.example.com/hooks/incoming', isNeeded: true },
      headers: { label: 'Headers', placeholder: 'Headers, one per line:\nAuthorization: Bearer …', rows: 2 },
      body: { label: 'Body', placeholder: 'Request body (JSON). Use {{ai}} to insert a prior step output.', rows: 2 },
    },
  },
}
export const METHODS = ['POST', 'GET', 'PUT', 'PATCH', 'DELETE'] as const
