// What a card says its action will do.
import { ACTION_KINDS } from '../../../../shared/assistant/kinds.ts'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { cutText } from '../../../../shared/cutText.ts'
import { markdownWords } from '../../../../shared/markdown/markdownWords.ts'
import { formatDayOfWeek, formatTime } from '../../lib/dates.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { documentWord } from '../apply/documentWord.ts'
import { counted } from '../apply/types.ts'

export interface ActionText {
  icon: string
  verb: string
  subject: string
}

const quoted = (text: string) => `"${text}"`
const start = (text: string) => cutText(text.replace(/\s+/g, ' ').trim(), 60)
/** With all that it would carry along. */
const shownAddress = (address: string) => cutText(address.trim().replace(/^https?:\/\/(?:www\.)?/i, ''), 90)
const asText = (value: unknown) => (Array.isArray(value) ? value.join(', ') : String(value ?? ''))
const day = (time: number) => formatDayOfWeek(time)
// The weekday alone would be the coming one.
const when = (time: number) => `${day(time)}, ${formatTime(time)}`

const DOCUMENT_ICONS: Readonly<Record<string, string>> = {
  sheet: 'table_chart',
  slides: 'slideshow',
  map: 'account_tree',
  design: 'palette',
  draw: 'brush',
}
export const documentIcon = (docType: string): string =>
  (Object.hasOwn(DOCUMENT_ICONS, docType) && DOCUMENT_ICONS[docType]) || 'description'

const MAIL: Readonly<Record<string, [icon: string, verb: string]>> = {
  'mark-read': ['mark_email_read', 'Mark read'],
  archive: ['archive', 'Archive'],
  trash: ['delete', 'Move to Trash'],
  spam: ['report', 'Mark as spam'],
}

/** The verb and the subject, and an icon where it is not the kind's own. */
function textOf(proposal: ChatProposal): [verb: string, subject: string, icon?: string] {
  switch (proposal.kind) {
    case 'create-widget-file': {
      const entry = findWidgetKind(proposal.widgetKind)
      return [`New ${(entry?.label ?? proposal.widgetKind).toLowerCase()} file`, proposal.title, entry?.icon]
    }
    case 'create-widget': {
      const entry = findWidgetKind(proposal.widgetKind)
      const label = (entry?.label ?? proposal.widgetKind).toLowerCase()
      const name = proposal.title ? `${label} ${quoted(proposal.title)}` : label
      const address = /^https?:\/\/\S+$/i.test(proposal.content ?? '') ? ` · ${shownAddress(proposal.content ?? '')}` : ''
      return ['Add', name + address, entry?.icon]
    }
    case 'create-agent':
      return ['Set up agent', proposal.title ? quoted(proposal.title) : start(proposal.instruction)]
    case 'open-url': {
      const address = shownAddress(proposal.url)
      return ['Open', proposal.title ? `${address} · ${proposal.title}` : address]
    }
    case 'agent-browse':
      return ['Let Ombrix browse', start(proposal.task) + (proposal.url ? ` · ${shownAddress(proposal.url)}` : '')]
    case 'create-todo-list':
      return ['Add todo list', `${proposal.title} · ${counted(proposal.items.length, 'item')}`]
    case 'create-page':
      return ['Add page', proposal.title]
    case 'create-task':
      return ['New desk', proposal.title]
    case 'add-subtask':
      return ['New task', proposal.title + (proposal.dueDate ? ` · due ${day(proposal.dueDate)}` : '')]
    case 'create-work-item':
      return ['To Focus', proposal.title]
    case 'start-focus-session':
      return ['Start', `${proposal.minutes}-minute focus session`]
    case 'delete-widget':
      return [proposal.scope === 'everywhere' ? 'Delete everywhere' : 'Remove from this desk', proposal.label]
    case 'update-widget':
    case 'update-widget-file':
      return ['Update', proposal.label]
    case 'ask-widget-ai':
      return ['Ask', `${proposal.label} — ${proposal.intent}`]
    case 'edit-document':
      return [
        proposal.operation === 'replace' ? 'Rewrite' : 'Update',
        proposal.body ? `${proposal.label} · ${start(markdownWords(proposal.body))}…` : proposal.label,
      ]
    case 'set-cell': {
      const cells = Object.entries(proposal.cells).slice(0, 3)
      return ['Set cells', cells.map(([column, value]) => `${column} = ${value}`).join(' · ')]
    }
    case 'schedule-event': {
      const { title, startMs, durationMinutes, recurrence } = proposal
      return ['Schedule', `${title} · ${when(startMs)} · ${durationMinutes} min${recurrence ? ` · ${recurrence}` : ''}`]
    }
    case 'compose-mail':
      return [
        'Draft email',
        [proposal.subject || 'new message', proposal.to?.length && `to ${proposal.to.join(', ')}`].filter(Boolean).join(' · '),
      ]
    case 'post-chat':
      return ['Draft message', proposal.conversationLabel || 'a conversation']
    case 'mail-action': {
      const subject = proposal.subject || `message ${proposal.uid}`
      if (proposal.op === 'move') return [`Move to ${proposal.mailbox || 'a mailbox'}`, subject, 'drive_file_move']
      const [icon, verb] = (Object.hasOwn(MAIL, proposal.op) && MAIL[proposal.op]) || ['mail', 'Mail']
      return [verb, subject, icon]
    }
    case 'navigate-to':
      return ['Open', proposal.label]
    case 'create-table': {
      const rows = proposal.rows?.length ? counted(proposal.rows.length, 'row') : 'no rows'
      return ['Add table', `${proposal.title} · ${counted(proposal.columns.length, 'column')} · ${rows}`]
    }
    case 'add-table-row':
      return ['Add row', Object.values(proposal.cells).slice(0, 3).map(asText).join(' · ') || 'new row']
    case 'create-field':
      return ['Add field', `${proposal.label} · ${proposal.fieldType}`]
    case 'link-widgets':
      return ['Link', `${proposal.sourceLabel} → ${proposal.targetLabel}`]
    case 'focus-widget':
      return ['Focus', proposal.label]
    case 'toggle-todo-item': {
      const icon = proposal.checked ? 'check_box' : 'check_box_outline_blank'
      return [proposal.checked ? 'Check off' : 'Re-open', `${quoted(proposal.itemMatch)} in ${proposal.widgetLabel}`, icon]
    }
    case 'drill-in-widget':
      return ['Open in full view', proposal.label]
    case 'arrange-widgets':
      return ['Arrange', proposal.widgetIds?.length ? counted(proposal.widgetIds.length, 'work widget') : proposal.label]
    case 'create-section':
      return ['Create section', `${proposal.name} · ${counted(proposal.widgetIds.length, 'work widget')}`]
    case 'update-task': {
      const { label, status, title, dueDate } = proposal
      const changes = [
        status && `→ ${status.replace('_', ' ')}`,
        title && `rename to ${quoted(title)}`,
        dueDate === null ? 'clear due date' : dueDate !== undefined && `due ${day(dueDate)}`,
      ].filter((change) => change)
      return ['Update task', changes.length ? `${label} · ${changes.join(', ')}` : label]
    }
    case 'create-knowledge-entry':
      return ['Add to OmbrixBrain', proposal.title]
    case 'create-document':
      return [`New ${documentWord(proposal.docType)}`, proposal.title, documentIcon(proposal.docType)]
    case 'generate-document': {
      const { docType, widgetId, title } = proposal
      return [`${widgetId ? 'Fill' : 'Generate'} ${documentWord(docType)}`, title, documentIcon(docType)]
    }
  }
}

export function describeProposal(proposal: ChatProposal): ActionText {
  // A conversation of a later version may hold kinds that this one does not know.
  if (!Object.hasOwn(ACTION_KINDS, proposal.kind)) return { icon: 'auto_awesome', verb: 'Action', subject: '' }
  const [verb, subject, icon = ACTION_KINDS[proposal.kind].icon] = textOf(proposal)
  return { icon, verb, subject }
}

/** The word of the button that applies it, and while that runs. */
export function applyWords({ kind }: ChatProposal): [idle: string, busy: string] {
  if (kind === 'generate-document') return ['Write it', 'Writing…']
  if (kind === 'compose-mail' || kind === 'post-chat') return ['Make a draft', 'Opening…']
  if (kind === 'schedule-event') return ['Schedule', 'Scheduling…']
  if (kind === 'delete-widget') return ['Remove', 'Removing…']
  if (kind === 'arrange-widgets') return ['Arrange', 'Arranging…']
  if (kind === 'link-widgets') return ['Link', 'Linking…']
  if (kind === 'agent-browse' || kind === 'start-focus-session') return ['Start', 'Starting…']
  if (/^(?:open|navigate|focus|drill)/.test(kind)) return ['Open', 'Opening…']
  if (/^(?:update|edit|set|toggle|mail|ask)/.test(kind)) return ['Apply', 'Applying…']
  return /^(?:create|add)/.test(kind) ? ['Add', 'Adding…'] : ['Apply', 'Applying…']
}
