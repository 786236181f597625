// Widgets that stay with their owner. Whoever gets a link sees a note in their place; what arrives from others is treated the same.

/** Their content is instructions, secrets, messages or people. */
export const PRIVATE_WIDGET_KINDS: ReadonlySet<string> = new Set([
  'agent',
  'webhook',
  'inbound-hook',
  'streamdeck',
  'local-app-launcher',
  'email',
  'chat-thread',
  'mail-thread',
  'inbox',
  'contacts',
  'meeting-record',
])

const ENDING = ' — not available publicly'
/** Also for kinds that travel but that a public page cannot draw. */
const LABELS: Readonly<Record<string, string>> = {
  agent: 'Agent',
  webhook: 'Webhook',
  'inbound-hook': 'Inbound hook',
  streamdeck: 'TapBoard',
  'local-app-launcher': 'App launcher',
  calculator: 'Calculator',
  email: 'Mail',
  'chat-thread': 'Chat thread',
  'mail-thread': 'Email',
  'meeting-record': 'Meeting record',
  contacts: 'Contacts',
  inbox: 'Inbox',
  minimap: 'Minimap',
  design: 'Design',
  attention: 'Focus',
}

export const placeholderReasonFor = (kind: string): string =>
  Object.hasOwn(LABELS, kind) ? `${LABELS[kind]}${ENDING}` : 'Not available publicly'

/** A private widget that was left at home, as the dialog names it. */
export interface PrivateKeptWidget {
  widgetId: string
  kind: string
  label: string
  title: string
}
export const keptBack = ({ id, kind, title }: { id: string; kind: string; title: string }): PrivateKeptWidget => ({
  widgetId: id,
  kind,
  label: placeholderReasonFor(kind).replace(/\s*— not available publicly$/i, ''),
  title,
})
