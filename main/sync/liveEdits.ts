// Single edits that run ahead of their rows, so that others see a word as soon as it is saved. They carry the stored times of the edits.
import type { LiveEvent, ReceivedLive } from '../../bridge/families/crdt.ts'
import { isObject } from '../../shared/records/common.ts'
import type { Widget } from '../../shared/records/widget.ts'
import { boundTime, SYNC_ITEM_TYPES, type SyncItemType } from '../../shared/sync/items.ts'
import { readCells } from '../../shared/sync/mergeRows.ts'
import { onDatabaseClose } from '../db/database.ts'
import { OWNERS } from '../db/schema/sync.ts'
import { widgetFileIdFromGroup } from '../db/widgetFiles.ts'
import { getWidget } from '../db/widgets.ts'
import { aheadOf } from './ahead.ts'
import { applyEdits, type FieldEdit, isOfDocument } from './applyEdits.ts'
import { textColumn } from './bases.ts'
import { wasBegunHere } from './begunRows.ts'
import { partitionOf, scopeOfPartition } from './partitions.ts'
import { readRow, readTimes, travellingColumns } from './rows.ts'
import { type Scope, scopeOfRow } from './scopes.ts'
import { OWN_MARK } from './wordMarks.ts'

/** Of a row that was not told of since the start, only what is this new goes out: the rows have brought the rest. */
const NEW_MS = 5000
/** Larger values follow with their row. */
const MOST_VALUE_LENGTH = 400_000
const CELL = 'cells_json.'

const KINDS: Readonly<Record<SyncItemType, string>> = {
  widget: 'w',
  node: 'n',
  table: 't',
  row: 't',
  timeblock: 'b',
  file: 'f',
  document: 'd',
}

/** The latest edit of each row that the others were told of. */
const told = new Map<string, number>()
onDatabaseClose(() => told.clear())

interface Named {
  itemType: SyncItemType
  id: string
}

function newEditsOf({ itemType, id }: Named): FieldEdit[] {
  const row = readRow(itemType, id)
  // What was never sent the others do not have, and what is clean came from them.
  if (row?.needs_sync !== 1 || row.sync_rev === 0 || row.trashed_at !== null) return []
  if (itemType === 'row' && wasBegunHere(row)) return []
  const times = readTimes(itemType, id)
  const latest = times._ ?? 0
  const since = told.get(`${itemType} ${id}`) ?? latest - NEW_MS
  told.set(`${itemType} ${id}`, latest)
  const shownRev = aheadOf(itemType, row)?.shownRev ?? row.sync_rev
  const columns = new Set(travellingColumns(itemType).map(({ name }) => name))
  return Object.entries(times).flatMap(([field, at]) => {
    if (field === '_' || at <= since) return []
    const cell = field.startsWith(CELL) ? field.slice(CELL.length) : undefined
    const column = cell === undefined ? field : 'cells_json'
    if (!columns.has(column) || isOfDocument(itemType, row, column)) return []
    const value = cell === undefined ? row[column] : readCells(row[column])[cell]
    if (typeof value === 'string' && value.length > MOST_VALUE_LENGTH) return []
    const rev = column === textColumn(itemType) ? shownRev : row.sync_rev
    return [{ itemType, id, column, ...(cell === undefined ? {} : { cell }), value: value ?? null, at, rev, by: OWN_MARK }]
  })
}

/** A widget that was carried off a shared desk still bears its mark until the next pass: nobody there may read on. */
function isAtHome({ itemType, id }: Named, scope: Scope): boolean {
  const owner = OWNERS[itemType]
  const ownerId = owner && itemType !== 'timeblock' ? readRow(itemType, id)?.[owner.column] : undefined
  return !owner || typeof ownerId !== 'string' || scopeOfRow(owner.type, ownerId) === scope
}

/** The words of a widget stand in its file too: one without the other would be taken back. */
function withFile(row: Named): Named[] {
  if (row.itemType !== 'widget') return [row]
  const group = readRow('widget', row.id)?.sync_group_id
  const fileId = typeof group === 'string' ? widgetFileIdFromGroup(group) : null
  return fileId ? [row, { itemType: 'document', id: fileId }] : [row]
}

export function collectLiveEdits(rows: unknown): LiveEvent[] {
  const named = (Array.isArray(rows) ? rows : []).flatMap((row): Named[] => {
    const itemType = isObject(row) ? SYNC_ITEM_TYPES.find((type) => type === row.itemType) : undefined
    return itemType && isObject(row) && typeof row.id === 'string' ? [{ itemType, id: row.id }] : []
  })
  return named.flatMap((row) => {
    const scope = scopeOfRow(row.itemType, row.id)
    const partitionKey = scope && isAtHome(row, scope) ? partitionOf(KINDS[row.itemType], scope) : null
    const edits = partitionKey ? withFile(row).flatMap(newEditsOf) : []
    return partitionKey && edits.length ? [{ partitionKey, objectType: row.itemType, objectId: row.id, edits }] : []
  })
}

function readEdit(value: unknown): FieldEdit | null {
  if (!isObject(value)) return null
  const { id, column, cell, at, rev, by } = value
  const itemType = SYNC_ITEM_TYPES.find((type) => type === value.itemType)
  if (!itemType || typeof id !== 'string' || typeof column !== 'string' || typeof at !== 'number' || !Number.isFinite(at)) return null
  const more = { ...(typeof cell === 'string' && { cell }), ...(typeof rev === 'number' && { rev }), ...(typeof by === 'string' && { by }) }
  return { itemType, id, column, ...more, value: value.value ?? null, at: boundTime(at) }
}

/** What others have edited is written, if it is theirs to write. */
export function receiveLiveEdits(events: readonly { partitionKey: string; edits: readonly unknown[] }[]): ReceivedLive {
  const types = new Set<SyncItemType>()
  const widgets = new Map<string, Widget>()
  for (const { partitionKey, edits } of events) {
    const scope = scopeOfPartition(partitionKey)
    const readable = edits.map(readEdit).filter((edit) => edit !== null)
    if (!scope || !applyEdits(readable, scope)) continue
    for (const { itemType, id } of readable) {
      types.add(itemType)
      const widget = itemType === 'widget' ? getWidget(id) : null
      if (widget) widgets.set(id, widget)
    }
  }
  return { types: [...types], widgets: [...widgets.values()] }
}
