// What a work item asks of the user. Each class has its own way to be closed.
import { LEGACY_INTENT_CLASS_MAP } from '../records/workItem.ts'
import type { WorkItemState } from './states.ts'

interface Intent {
  label: string
  /** Name of a Material symbol. */
  icon: string
  color: string
  hint: string
  close: { state: WorkItemState; label: string }
}

const INTENTS = {
  to_do: {
    label: 'To Do',
    icon: 'checklist',
    color: '#0ea5e9',
    hint: 'Something to be done',
    close: { state: 'completed', label: 'Done' },
  },
  to_review: {
    label: 'Review',
    icon: 'rate_review',
    color: '#8b5cf6',
    hint: 'Needs judgment or sign-off',
    close: { state: 'reviewed', label: 'Reviewed' },
  },
  to_decide: {
    label: 'Decide',
    icon: 'alt_route',
    color: '#f59e0b',
    hint: 'A choice between options',
    close: { state: 'decided', label: 'Decided' },
  },
  to_respond: {
    label: 'Respond',
    icon: 'reply',
    color: '#14b8a6',
    hint: 'Someone awaits words back',
    close: { state: 'answered', label: 'Responded' },
  },
  to_meet: { label: 'Meet', icon: 'event', color: '#10b981', hint: 'Time and calendar', close: { state: 'scheduled', label: 'Scheduled' } },
  to_discuss: {
    label: 'Discuss',
    icon: 'forum',
    color: '#6366f1',
    hint: 'Talk it through live',
    close: { state: 'discussed', label: 'Discussed' },
  },
  to_remember: {
    label: 'Remember',
    icon: 'lightbulb',
    color: '#eab308',
    hint: 'Keep it around, may fade',
    close: { state: 'dismissed', label: 'Let it go' },
  },
  to_know: {
    label: 'Know',
    icon: 'info',
    color: '#64748b',
    hint: 'Worth knowing, nothing owed',
    close: { state: 'acknowledged', label: 'Got it' },
  },
} as const satisfies Record<string, Intent>

export type IntentClass = keyof typeof INTENTS
/** In the order of the queues. */
export const INTENT_CLASSES = Object.keys(INTENTS) as IntentClass[]
export const DEFAULT_INTENT_CLASS = 'to_do' satisfies IntentClass

function column<Key extends keyof Intent>(key: Key): Readonly<Record<IntentClass, Intent[Key]>> {
  return Object.fromEntries(INTENT_CLASSES.map((intent) => [intent, INTENTS[intent][key]])) as Record<IntentClass, Intent[Key]>
}
export const INTENT_LABELS = column('label')
export const INTENT_ICONS = column('icon')
export const INTENT_COLORS = column('color')
export const INTENT_CLOSE_ACTIONS = column('close')
/** For a picker, in order. */
export const INTENT_OPTIONS = INTENT_CLASSES.map((value) => ({ value, label: INTENTS[value].label, hint: INTENTS[value].hint }))

const isIntentClass = (value: string): value is IntentClass => Object.hasOwn(INTENTS, value)

/** The class under its present name, or null for a word that names none. */
export function canonicalIntentClass(value: unknown): IntentClass | null {
  const name = typeof value === 'string' ? value : ''
  if (isIntentClass(name)) return name
  return Object.hasOwn(LEGACY_INTENT_CLASS_MAP, name) ? LEGACY_INTENT_CLASS_MAP[name as keyof typeof LEGACY_INTENT_CLASS_MAP] : null
}
export { canonicalIntentClass as normalizeIntentClass }

/** The queue an item stands in; a class that this build does not know keeps its own. */
export const intentClassOf = (item: { intentClass: string | null }): string =>
  canonicalIntentClass(item.intentClass) ?? (item.intentClass || DEFAULT_INTENT_CLASS)

/** How an item of this class is closed; like something to do when the class is unknown. */
export const closeActionFor = (intent: string | null): Intent['close'] =>
  INTENT_CLOSE_ACTIONS[canonicalIntentClass(intent) ?? DEFAULT_INTENT_CLASS]

const ACTIONABLE: readonly IntentClass[] = ['to_do', 'to_review', 'to_meet', 'to_decide', 'to_respond']
export const ACTIONABLE_INTENTS = ACTIONABLE
/** Something is owed by a time: only these are nudged. */
export const isActionableIntent = (intent: string | null): boolean => ACTIONABLE.some((known) => known === canonicalIntentClass(intent))
