// One line for each action while the model writes its reply: "Table — Episodes".
import { actionKindEntry } from '../../../shared/assistant/kinds.ts'
import { readText } from '../../../shared/assistant/readText.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject } from '../../../shared/records/common.ts'

type Action = Readonly<Record<string, unknown>>

const LONGEST_LABEL = 90
const LONGEST_TASK = 60

/** These go to somebody. */
const DIRECTED: ReadonlySet<string> = new Set(['compose-mail', 'post-chat'])

function humanised(kind: string): string {
  const words = kind.replace(/[-_]+/g, ' ').trim()
  return words ? words.charAt(0).toUpperCase() + words.slice(1) : 'Action'
}
export const describeActivity = (kind: string): string => actionKindEntry(kind)?.activity ?? `Working on ${humanised(kind).toLowerCase()}`

/** "Ops Team" from "Ops Team <ops@example.com>", "First" from "first.last@example.com". */
export function recipientName(address: string): string {
  const whole = address.trim()
  const shown = whole.includes('<')
    ? whole
        .slice(0, whole.indexOf('<'))
        .trim()
        .replace(/^["']|["']$/g, '')
        .trim()
    : ''
  if (shown) return shown
  const local = whole
    .slice(whole.lastIndexOf('<') + 1)
    .replace(/>[\s\S]*$/, '')
    .split('@')[0]
    ?.trim()
  if (!local) return whole
  const first = local.split(/[._-]/)[0]
  return first ? first.charAt(0).toUpperCase() + first.slice(1) : local
}

const text = (value: unknown): string => readText(value).trim()
const firstOf = (...values: unknown[]): string => values.map(text).find((value) => value) ?? ''
const joined = (between: string, ...parts: string[]): string => parts.filter((part) => part).join(between)

function mailSubject({ to, subject }: Action): string {
  const recipients = (Array.isArray(to) ? to : [to]).map(text).filter((address) => address)
  const [first] = recipients
  if (!first) return text(subject)
  return recipients.length > 1 ? `${recipientName(first)} +${recipients.length - 1}` : recipientName(first)
}
const SUBJECTS: Readonly<Record<string, (action: Action) => string>> = {
  'compose-mail': mailSubject,
  'mail-action': ({ op, subject, uid }) => joined(' · ', text(op), text(subject) || (typeof uid === 'number' ? `message ${uid}` : '')),
  'post-chat': ({ conversationLabel, conversationId }) => firstOf(conversationLabel, conversationId),
  'open-url': ({ url }) => text(url),
  'agent-browse': ({ task }) => cutText(text(task), LONGEST_TASK),
  'link-widgets': ({ sourceLabel, targetLabel }) => joined(' → ', text(sourceLabel), text(targetLabel)),
  'set-cell': ({ column, tableId }) => firstOf(column, tableId),
  'add-table-row': ({ tableId }) => text(tableId).replace(/^\$/, ''),
  'delete-widget': ({ label }) => text(label),
}

export function describeAction(action: unknown): { kind: string; label: string } | null {
  if (!isObject(action) || typeof action.kind !== 'string' || !action.kind.trim()) return null
  const kind = action.kind.trim()
  const isEverywhere = kind === 'delete-widget' && action.scope === 'everywhere'
  const title = isEverywhere ? 'Delete work widget everywhere' : (actionKindEntry(kind)?.title ?? humanised(kind))
  const subject = Object.hasOwn(SUBJECTS, kind)
    ? (SUBJECTS[kind]?.(action) ?? '')
    : firstOf(action.title, action.name, action.subject) || cutText(text(action.instruction), LONGEST_TASK)
  const label = joined(DIRECTED.has(kind) ? ' → ' : ' — ', title, subject)
  return { kind, label: label.length > LONGEST_LABEL ? `${cutText(label, LONGEST_LABEL - 2)}…` : label }
}
