// The rows of a desk as strangers may have them: private widgets become notes, and nobody's people, messages or inner notes go along.
import type { BundleRow } from '../../shared/sharing/bundle.ts'
import { keptBack, PRIVATE_WIDGET_KINDS, type PrivateKeptWidget, placeholderReasonFor } from '../../shared/sharing/privateKinds.ts'
import { publicContent, publicTitle } from '../../shared/sharing/publicWidget.ts'

const without = (row: BundleRow, columns: ReadonlySet<string>): BundleRow =>
  Object.fromEntries(Object.entries(row).filter(([name]) => !columns.has(name)))

/** To whom a row belongs and how far it was sent: of no use elsewhere. */
const BELONGING = ['org_id', 'team_id', 'shared_root_id', 'sync_group_id', 'placed_json', 'sync_rev', 'needs_sync']
const ALWAYS = new Set(BELONGING)
const OF_NODES = new Set([
  ...BELONGING,
  'resume_markdown',
  'resume_updated_at',
  'assignee',
  'assignee_ids',
  'mentions',
  'originator_id',
  'recipient_id',
  'source_ref',
  'source_type',
  'source_url',
  'meet_start_at',
  'meet_duration_min',
  'meet_url',
  'meet_location',
  'meet_attendees',
  'meet_rsvp',
  'attachments_json',
  'shared_from_handle',
])
/** Work items made of these repeat what somebody wrote or said. */
const FROM_PEOPLE = new Set(['mail', 'email', 'chat', 'message', 'meeting'])

export const publicRow = (row: BundleRow): BundleRow => without(row, ALWAYS)
export const publicNode = (row: BundleRow): BundleRow => without(row, OF_NODES)
export const repeatsPeople = ({ kind, source_type }: BundleRow): boolean => kind === 'work_item' && FROM_PEOPLE.has(String(source_type))

const PLACEHOLDER_COLUMNS = [
  'id',
  'task_id',
  'x',
  'y',
  'width',
  'height',
  'z_index',
  'created_at',
  'updated_at',
  'pinned',
  'pinned_zone',
  'pinned_screen_x',
  'pinned_screen_y',
  'parent_section_id',
]
/** A note in the place of a private widget. */
export function placeholderRow(row: BundleRow): BundleRow {
  const kept = Object.fromEntries(PLACEHOLDER_COLUMNS.filter((name) => name in row).map((name) => [name, row[name]]))
  return { ...kept, kind: 'sticky', title: '', content: placeholderReasonFor(String(row.kind)), color: null }
}

const LIVING = new Set([...BELONGING, 'living_query'])
export function publicWidgetRow(row: BundleRow, privateKept: PrivateKeptWidget[]): BundleRow {
  const kind = String(row.kind)
  const title = typeof row.title === 'string' ? row.title : ''
  const content = typeof row.content === 'string' ? row.content : ''
  if (PRIVATE_WIDGET_KINDS.has(kind)) {
    privateKept.push(keptBack({ id: String(row.id), kind, title }))
    return placeholderRow(row)
  }
  return { ...without(row, LIVING), title: publicTitle(kind, title, content), content: publicContent(kind, content) }
}

/** The instruction of a wire belongs to the widgets at its ends. */
export function publicWire(row: BundleRow, isPrivate: (widgetId: unknown) => boolean): BundleRow {
  const isHidden = isPrivate(row.source_widget_id) || isPrivate(row.target_widget_id)
  return { ...row, last_error: null, ...(isHidden && { verb: '' }) }
}
