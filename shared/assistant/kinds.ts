// One row for each kind of action that the assistant proposes: how it is named and drawn, where it can go, and when it
// may run without a click.
import type { ChatActionKind, ChatProposal } from './proposals.ts'

/** How freely the assistant acts, in rising order. */
export const AUTONOMY_LEVELS = ['suggest', 'ask', 'auto'] as const
export type AutonomyLevel = (typeof AUTONOMY_LEVELS)[number]

export interface ActionKindEntry {
  /** Begins the ids that are made for its proposals. */
  prefix: string
  /** The title of its line once it is written. */
  title: string
  /** What is said while the model writes it. */
  activity: string
  /** Material symbols: on its card, and in the list of what a turn did. */
  icon: string
  traceIcon: string
  /** Makes something new: held back in discovery until the user agrees to build. */
  creates?: true
  /** Nothing happens without a desk to put it on. */
  needsDesk?: true
  /** Can be kept in Files instead of on a desk. */
  toFiles?: true
  /**
   * The lowest level at which it runs without a click. At "ask" only what the agent does for a goal; cards wait until
   * "auto". Absent: it always waits. A kind that others refer to is never stricter than they are.
   */
  alone?: 'ask' | 'auto'
  /** Keeps the id that the model gave, so that other actions can refer to it. */
  keepsId?: true
}

export const ACTION_KINDS = {
  'create-widget': {
    prefix: 'cw',
    title: 'Work widget',
    activity: 'Adding a work widget',
    icon: 'widgets',
    traceIcon: 'bolt',
    creates: true,
    needsDesk: true,
    alone: 'ask',
    keepsId: true,
  },
  'create-agent': {
    prefix: 'agent',
    title: 'Agent',
    activity: 'Setting up an agent',
    icon: 'smart_toy',
    traceIcon: 'smart_toy',
    creates: true,
    needsDesk: true,
    alone: 'ask',
    keepsId: true,
  },
  'link-widgets': {
    prefix: 'link',
    title: 'Wire',
    activity: 'Wiring work widgets together',
    icon: 'link',
    traceIcon: 'bolt',
    creates: true,
    needsDesk: true,
    alone: 'ask',
  },
  'open-url': { prefix: 'url', title: 'Open link', activity: 'Opening a link', icon: 'public', traceIcon: 'open_in_new' },
  'agent-browse': {
    prefix: 'browse',
    title: 'Ombrix browses',
    activity: 'Preparing a browsing run',
    icon: 'travel_explore',
    traceIcon: 'bolt',
  },
  'create-todo-list': {
    prefix: 'todo',
    title: 'To-do list',
    activity: 'Building a to-do list',
    icon: 'checklist',
    traceIcon: 'check_circle',
    creates: true,
    needsDesk: true,
    alone: 'ask',
  },
  'create-page': {
    prefix: 'page',
    title: 'Page',
    activity: 'Creating a page',
    icon: 'description',
    traceIcon: 'description',
    creates: true,
    needsDesk: true,
    alone: 'ask',
    keepsId: true,
  },
  'create-work-item': {
    prefix: 'wi',
    title: 'Task',
    activity: 'Adding to Focus',
    icon: 'notifications',
    traceIcon: 'bolt',
    creates: true,
    alone: 'ask',
  },
  'create-task': {
    prefix: 'task',
    title: 'Desk',
    activity: 'Creating a desk',
    icon: 'task_alt',
    traceIcon: 'check_circle',
    creates: true,
    alone: 'ask',
    keepsId: true,
  },
  'start-focus-session': {
    prefix: 'fs',
    title: 'Focus session',
    activity: 'Starting a focus session',
    icon: 'timer',
    traceIcon: 'bolt',
  },
  'delete-widget': {
    prefix: 'del',
    title: 'Remove from this desk',
    activity: 'Removing a work widget',
    icon: 'delete',
    traceIcon: 'bolt',
  },
  'update-widget': {
    prefix: 'upd',
    title: 'Update widget',
    activity: 'Updating a work widget',
    icon: 'edit',
    traceIcon: 'bolt',
    alone: 'auto',
  },
  'ask-widget-ai': {
    prefix: 'wai',
    title: 'Ask widget ai',
    activity: 'Working on ask widget ai',
    icon: 'auto_awesome',
    traceIcon: 'bolt',
  },
  'create-table': {
    prefix: 'tbl',
    title: 'Table',
    activity: 'Building a table',
    icon: 'table_chart',
    traceIcon: 'table_chart',
    creates: true,
    needsDesk: true,
    alone: 'ask',
    keepsId: true,
  },
  'add-table-row': {
    prefix: 'row',
    title: 'Table row',
    activity: 'Adding a table row',
    icon: 'add_row_above',
    traceIcon: 'table_chart',
    creates: true,
    alone: 'ask',
  },
  'create-field': {
    prefix: 'fld',
    title: 'Field',
    activity: 'Adding a field',
    icon: 'edit_note',
    traceIcon: 'bolt',
    creates: true,
    needsDesk: true,
    alone: 'ask',
  },
  'update-task': {
    prefix: 'utask',
    title: 'Update desk',
    activity: 'Updating the desk',
    icon: 'edit',
    traceIcon: 'check_circle',
    alone: 'auto',
  },
  'create-knowledge-entry': {
    prefix: 'kb',
    title: 'Knowledge entry',
    activity: 'Saving a knowledge entry',
    icon: 'psychology',
    traceIcon: 'menu_book',
    alone: 'ask',
  },
  'edit-document': {
    prefix: 'edoc',
    title: 'Document edit',
    activity: 'Editing a document',
    icon: 'edit_document',
    traceIcon: 'description',
    alone: 'auto',
  },
  'generate-document': {
    prefix: 'gendoc',
    title: 'Generate document',
    activity: 'Generating a document',
    icon: 'description',
    traceIcon: 'bolt',
    creates: true,
    needsDesk: true,
    toFiles: true,
    alone: 'auto',
    keepsId: true,
  },
  'set-cell': {
    prefix: 'cell',
    title: 'Cell edit',
    activity: 'Updating a cell',
    icon: 'table_chart',
    traceIcon: 'table_chart',
    alone: 'auto',
  },
  'schedule-event': {
    prefix: 'evt',
    title: 'Calendar event',
    activity: 'Scheduling an event',
    icon: 'calendar_month',
    traceIcon: 'bolt',
  },
  'compose-mail': { prefix: 'mail', title: 'Email draft', activity: 'Drafting an email', icon: 'drafts', traceIcon: 'bolt' },
  'post-chat': { prefix: 'chat', title: 'Message', activity: 'Writing a message', icon: 'chat', traceIcon: 'bolt' },
  'mail-action': { prefix: 'mail', title: 'Mail', activity: 'Working on mail action', icon: 'mail', traceIcon: 'bolt' },
  'navigate-to': {
    prefix: 'nav',
    title: 'Navigate to',
    activity: 'Working on navigate to',
    icon: 'north_east',
    traceIcon: 'bolt',
  },
  'drill-in-widget': {
    prefix: 'drill',
    title: 'Drill in widget',
    activity: 'Working on drill in widget',
    icon: 'zoom_in',
    traceIcon: 'bolt',
  },
  'focus-widget': {
    prefix: 'focus',
    title: 'Focus widget',
    activity: 'Working on focus widget',
    icon: 'center_focus_strong',
    traceIcon: 'bolt',
  },
  'create-widget-file': {
    prefix: 'wfile',
    title: 'Work widget file',
    activity: 'Creating a work widget file',
    icon: 'widgets',
    traceIcon: 'bolt',
    creates: true,
    toFiles: true,
    alone: 'ask',
  },
  'update-widget-file': {
    prefix: 'ufile',
    title: 'Work widget file',
    activity: 'Updating a work widget file',
    icon: 'edit_note',
    traceIcon: 'bolt',
    alone: 'auto',
  },
  'create-document': {
    prefix: 'doc',
    title: 'Create document',
    activity: 'Creating a document',
    icon: 'description',
    traceIcon: 'description',
    toFiles: true,
    alone: 'ask',
    keepsId: true,
  },
  'toggle-todo-item': {
    prefix: 'todo',
    title: 'Toggle todo item',
    activity: 'Working on toggle todo item',
    icon: 'check_box',
    traceIcon: 'bolt',
    alone: 'auto',
  },
  'add-subtask': {
    prefix: 'sub',
    title: 'Add subtask',
    activity: 'Working on add subtask',
    icon: 'task_alt',
    traceIcon: 'bolt',
    creates: true,
    needsDesk: true,
    alone: 'ask',
  },
  'arrange-widgets': {
    prefix: 'arrange',
    title: 'Arrange widgets',
    activity: 'Working on arrange widgets',
    icon: 'dashboard_customize',
    traceIcon: 'bolt',
    needsDesk: true,
    alone: 'auto',
  },
  'create-section': {
    prefix: 'section',
    title: 'Create section',
    activity: 'Working on create section',
    icon: 'dashboard',
    traceIcon: 'bolt',
    needsDesk: true,
    alone: 'ask',
  },
} as const satisfies Record<ChatActionKind, ActionKindEntry>

export const isActionKind = (kind: string): kind is ChatActionKind => Object.hasOwn(ACTION_KINDS, kind)
/** null for a kind that this build does not know. */
export const actionKindEntry = (kind: string): ActionKindEntry | null => (isActionKind(kind) ? ACTION_KINDS[kind] : null)

/** The desk that the proposal itself names. */
export const proposalDeskId = (proposal: ChatProposal): string | null =>
  ('deskId' in proposal && proposal.deskId) || (proposal.kind === 'add-subtask' && proposal.parentId) || null

export function needsDesk(proposal: ChatProposal): boolean {
  // A document that fills a widget stands where that widget is.
  if (proposal.kind === 'generate-document' && proposal.widgetId) return false
  return actionKindEntry(proposal.kind)?.needsDesk ?? false
}
/** These lay out what stands on a desk already. */
const ARRANGING: ReadonlySet<string> = new Set(['arrange-widgets', 'create-section'])

/** The proposal that makes the desk for this one: named by its id, or simply the last one before it in the same answer. */
export function newDeskFor(proposal: ChatProposal, answer: readonly ChatProposal[]): ChatProposal | null {
  const desks = answer.filter(({ kind }) => kind === 'create-task')
  const named = proposalDeskId(proposal)
  if (named) return desks.find(({ id }) => named === `$${id}`) ?? null
  if (!needsDesk(proposal) || ARRANGING.has(proposal.kind)) return null
  const at = answer.findIndex(({ id }) => id === proposal.id)
  return desks.findLast((desk) => answer.indexOf(desk) < at) ?? null
}
export const mayGoToFiles = (proposal: ChatProposal): boolean =>
  !(proposal.kind === 'generate-document' && proposal.widgetId) && (actionKindEntry(proposal.kind)?.toFiles ?? false)

const TEXT_KINDS: ReadonlySet<string> = new Set(['sticky', 'note', 'markdown', 'card', 'page'])

export interface RunningAlone {
  level: AutonomyLevel
  /** The user gave the agent a goal, so that creating is what they asked for. */
  byAgent: boolean
  kindOfWidget(id: string): string | undefined
}

/** What a browser or a picture shows is an address, which is opened at once and can carry anything out. */
function waitsAlways(proposal: ChatProposal, { kindOfWidget }: RunningAlone): boolean {
  if (proposal.kind === 'create-widget') return !TEXT_KINDS.has(proposal.widgetKind)
  if (proposal.kind === 'update-widget') return proposal.content !== undefined && !TEXT_KINDS.has(kindOfWidget(proposal.widgetId) ?? '')
  return proposal.kind === 'link-widgets' && (proposal.wireType ?? 'context') !== 'context'
}

/** Whether it may run without a click. */
export function mayRunAlone(proposal: ChatProposal, situation: RunningAlone): boolean {
  const { level, byAgent } = situation
  const lowest = actionKindEntry(proposal.kind)?.alone
  if (!lowest || level === 'suggest' || waitsAlways(proposal, situation)) return false
  return level === 'auto' || (byAgent && lowest === 'ask')
}
