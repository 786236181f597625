// What happened on a desk, a line an event, for a model that tells it.
import { cutText } from '../../../shared/cutText.ts'
import type { ActivityEvent } from '../../../shared/records/focus.ts'

type Payload = Readonly<Record<string, unknown>>

function shorten(value: unknown, most: number): string {
  const text = typeof value === 'string' ? value : value == null ? '' : JSON.stringify(value)
  return text.length > most ? `${cutText(text, most)}…` : text
}
const quoted = (value: unknown, most: number) => `"${shorten(value, most)}"`
const kindOf = ({ kind }: Payload, otherwise = '?') => shorten(kind, 40) || otherwise

const DETAILS: Readonly<Record<string, (payload: Payload) => string>> = {
  task_switched: ({ toTitle }) => `→ ${quoted(toTitle, 60)}`,
  widget_added: (payload) => `${kindOf(payload)} ${quoted(payload.title || payload.content, 50)}`,
  widget_focused: (payload) => `${kindOf(payload)} ${quoted(payload.title, 40)}`,
  widget_removed: (payload) => kindOf(payload),
  browser_nav: ({ title, host, url }) => shorten(title || host || url, 70),
  note_edit: (payload) => `${kindOf(payload, 'note')}: ${quoted(payload.preview, 50)}`,
  chat_sent: ({ preview }) => quoted(preview, 70),
  session_started: ({ plannedSeconds }) => `${Number(plannedSeconds) || 0}s planned`,
  session_ended: ({ outcome, actualSeconds }) => `${shorten(outcome, 40) || '?'} after ${Number(actualSeconds) || 0}s`,
  ai_setup_run: ({ count }) => `${shorten(count, 10) || '?'} suggestions`,
}

export function formatActivityForPrompt(events: readonly ActivityEvent[]): string {
  if (!events.length) return '(no recorded activity in the window)'
  return events
    .map(({ ts, kind, payload }) => {
      const time = new Date(ts).toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })
      const detail = Object.hasOwn(DETAILS, kind) ? DETAILS[kind]?.(payload ?? {}) : ''
      return `  ${time}  ${kind}${detail ? `  ${detail}` : ''}`
    })
    .join('\n')
}
