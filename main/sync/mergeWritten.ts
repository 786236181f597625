// A text that was edited here and elsewhere before either knew: both people's work goes into one, by the text that both started from.
// Of documents, what gave way stays as a version; of work widgets, the desk as it was.
import { joinByWord, withoutTwice } from '../../shared/carryOver.ts'
import { mergeBodies, mergeJoining } from '../../shared/liveDocuments/mergeBodies.ts'
import { joinAdded, joinLines } from '../../shared/mergeTexts.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { RowValues, StoredValue, SyncItemType } from '../../shared/sync/items.ts'
import { JOINED_KINDS, joinField, mergeContent } from '../../shared/sync/mergeContent.ts'
import type { MergedRow } from '../../shared/sync/mergeRows.ts'
import { keepDocVersion } from '../db/documentSnapshots.ts'
import { carryToRow } from './ahead.ts'
import { attachedBaseOf, baseOf, keepAttachedBase, keepBase, MOST_MERGED_LENGTH, textColumn, UNKNOWN_BASE } from './bases.ts'
import { joinCells } from './cells.ts'
import { type Row, timesAfterRepair } from './rows.ts'
import type { Joined } from './written.ts'

/** The words of `values` may become new ones, of which nobody else knows yet. */
export function joinWords(
  type: SyncItemType,
  ours: Row,
  given: RowValues,
  merged: MergedRow,
  values: Record<string, StoredValue>,
): Joined | null {
  if (type === 'row') return joinCells(ours, given, merged, values)
  if (type === 'node') {
    const files = joinAttached({ ours, given, merged, values })
    return joinColumn('node', 'description', { ours, given, merged, values }, joinNotes) ?? files
  }
  if (type === 'table') return joinColumn('table', 'schema_json', { ours, given, merged, values }, joinSchemas)
  const column = textColumn(type)
  if (!column || given[column] === undefined) return null
  const joined = merged.contested.includes(column) ? joinWritten(type, ours, given, merged) : UNTOUCHED
  if (type === 'document' || baseOf(type, ours.id) !== undefined) keepBase(type, ours.id, given[column])
  if (joined.text === null) return joined
  values[column] = joined.text
  Object.assign(merged.times, timesAfterRepair(merged.times, column))
  return joined
}

interface Versions {
  ours: Row
  given: RowValues
  merged: MergedRow
  values: Record<string, StoredValue>
}
type Join = (base: string, later: string, earlier: string) => string
function joinColumn(type: 'node' | 'table', column: string, { ours, given, merged, values }: Versions, join: Join): Joined | null {
  const base = baseOf(type, ours.id)
  if (base === undefined || given[column] === undefined) return null
  keepBase(type, ours.id, given[column])
  if (!merged.contested.includes(column)) return null
  const [own, other] = [String(ours[column] ?? ''), String(given[column] ?? '')]
  const text = values[column] === ours[column] ? join(base, own, other) : join(base, other, own)
  if (text === values[column]) return null
  values[column] = text
  Object.assign(merged.times, timesAfterRepair(merged.times, column))
  return { text, areApart: false }
}
/** Of a task or desk. */
const joinNotes: Join = (...texts) => joinField(...texts).text
/** Two people may each have attached a file to the task. */
function joinAttached({ ours, given, merged, values }: Versions): Joined | null {
  const column = 'attachments_json'
  const base = attachedBaseOf(ours.id)
  if (base === undefined || given[column] === undefined) return null
  keepAttachedBase(ours.id, String(given[column] ?? '[]'))
  if (!merged.contested.includes(column)) return null
  const [before, later, earlier] = [base, ...inOrder(column, ours, given, merged)].map((text) => parseJson(text) ?? [])
  const files = mergeBodies(before, later, earlier) as unknown[]
  const text = files.length ? JSON.stringify(files) : null
  if (text === values[column]) return null
  values[column] = text
  Object.assign(merged.times, timesAfterRepair(merged.times, column))
  return { text: text ?? '', areApart: false }
}
/** Two people may each have made a column, or a choice in one. */
function joinSchemas(...texts: Parameters<Join>): string {
  const [base, later, earlier] = texts.map(parseJson)
  return isObject(base) && isObject(later) && isObject(earlier) ? JSON.stringify(mergeBodies(base, later, earlier)) : texts[1]
}

const UNTOUCHED: Joined = { text: null, areApart: false }

/** What was written here was taken away again: that may be later than theirs, but takes nothing from it. */
const untouched = (column: string, theirs: RowValues, { values }: MergedRow): Joined =>
  values[column] === theirs[column] ? UNTOUCHED : { text: String(theirs[column] ?? ''), areApart: false }

function joinWritten(type: SyncItemType, ours: Row, theirs: RowValues, merged: MergedRow): Joined {
  if (type === 'document') return joinDocuments(ours, theirs, merged)
  const base = baseOf(type, ours.id)
  if (type !== 'widget' || base === undefined) return UNTOUCHED
  if (base === ours.content) return untouched('content', theirs, merged)
  const [later, earlier] = inOrder('content', ours, theirs, merged)
  const carried = fits(later, earlier) ? carryToRow('widget', ours, String(theirs.content ?? '')) : null
  if (carried !== null) return { text: carried === later ? null : carried, areApart: false }
  const isText = ours.shared_root_id !== null && !later.startsWith('{')
  // Whoever merges has seen less of the other: what was written here stood there first.
  const [first, second] = isText ? [String(theirs.content ?? ''), String(ours.content ?? '')] : [later, earlier]
  const joined = fits(base, later, earlier) ? mergeContent(base, first, second) : null
  if (!joined) return { text: null, areApart: true }
  return { text: joined.content === later ? null : joined.content, areApart: joined.areApart }
}

const fits = (...texts: string[]) => texts.every(({ length }) => length <= MOST_MERGED_LENGTH)
function inOrder(column: string, ours: Row, theirs: RowValues, { values }: MergedRow): [later: string, earlier: string] {
  const [own, other] = [String(ours[column] ?? ''), String(theirs[column] ?? '')]
  return values[column] === ours[column] ? [own, other] : [other, own]
}

function joinDocuments(ours: Row, theirs: RowValues, merged: MergedRow): Joined {
  const base = baseOf('document', ours.id)
  // Only its title or place was changed here.
  if (base === ours.body) return untouched('body', theirs, merged)
  if (base === undefined && ours.sync_rev > 0) return UNTOUCHED
  const [later, earlier] = inOrder('body', ours, theirs, merged)
  const loser = earlier === ours.body ? ours : theirs
  keepDocVersion(ours.id, { label: 'Before sync', title: String(loser.title ?? ''), body: earlier })
  if (base === UNKNOWN_BASE) return UNTOUCHED
  const [old, first, second] = fits(base ?? '', later, earlier) ? [base ?? '', later, earlier].map(parseJson) : []
  if (!old || !first || !second) return { text: null, areApart: true }
  const widget = ours.doc_type === 'widget' ? joinWidgetFiles(ours, theirs, [old, first, second]) : null
  const { body, areApart } = widget ?? mergeJoining(old, first, second, { added: joinAdded, changed: joinByWord, lines: joinLines })
  const text = JSON.stringify(body)
  return { text: text === later ? null : text, areApart }
}

/** Of one widget, on which words come by more than one way. */
export function joinOnce(old: string, first: string, second: string) {
  if ([old, first, second].some((text) => text.startsWith('{'))) return mergeContent(old, first, second)
  const rest = withoutTwice(old, first, second)
  return mergeContent(old, withoutTwice(old, rest, first), rest)
}

/** The file of a work widget holds the same words as the widget. */
function joinWidgetFiles(ours: Row, theirs: RowValues, [old, first, second]: unknown[]): { body: unknown; areApart: boolean } | null {
  if (!isObject(old) || !isObject(first) || !isObject(second) || !JOINED_KINDS.includes(String(first.kind))) return null
  if (typeof old.content !== 'string' || typeof first.content !== 'string' || typeof second.content !== 'string') return null
  const carried = parseJson(carryToRow('document', ours, String(theirs.body ?? '')) ?? '')
  const joined = isObject(carried)
    ? { content: String(carried.content), areApart: false }
    : joinOnce(old.content, first.content, second.content)
  if (!joined) return null
  const { content, areApart } = joined
  const [base, later, earlier] = [old, first, second].map((body) => ({ ...body, content }))
  return { body: mergeBodies(base, later, earlier), areApart }
}
