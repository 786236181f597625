// Gives every row of a bundle an id of its own, so that a copy never meets the desk it was made of, nor an earlier copy.

import { isObject } from '../../shared/records/common.ts'
import { BUNDLE_TABLES, type BundleRow, type BundleTable, type DeskBundle } from '../../shared/sharing/bundle.ts'
import { withOtherIds } from '../../shared/widgetContent/names.ts'

/** To whom the original belongs, how far it was sent, and which widgets change together with it. */
const SYNC_COLUMNS = ['sync_rev', 'needs_sync', 'org_id', 'team_id', 'shared_root_id', 'sync_group_id', 'placed_json', 'trashed_at']

export interface Rekeying {
  newId: (table: BundleTable) => string
  /** Owns the layouts of the copy. */
  layoutUser: string
  /** Whose layout is preferred where a desk has several. */
  visitorLayoutUser: string
}

export const rowsOf = (bundle: DeskBundle, table: BundleTable): BundleRow[] => {
  const rows: unknown = isObject(bundle.tables) ? bundle.tables[table] : null
  return Array.isArray(rows) ? rows.filter(isObject) : []
}
const entriesOf = <Entry extends { id: string }>(list: unknown): Entry[] =>
  Array.isArray(list) ? list.filter((entry) => isObject(entry) && typeof entry.id === 'string') : []

function newIds(bundle: DeskBundle, newId: Rekeying['newId']): Map<string, string> {
  const ids = new Map<string, string>()
  const give = (id: unknown, table: BundleTable) => {
    if (typeof id === 'string' && id && !ids.has(id)) ids.set(id, newId(table))
  }
  for (const table of BUNDLE_TABLES) if (table !== 'desk_layouts') for (const { id } of rowsOf(bundle, table)) give(id, table)
  for (const { id } of [...entriesOf(bundle.files), ...entriesOf(bundle.filesOmitted)]) give(id, 'zv_files')
  return ids
}

/** One layout for each desk and kind of device. */
function layoutsFor(rows: readonly BundleRow[], { layoutUser, visitorLayoutUser }: Rekeying): BundleRow[] {
  const kept = new Map<string, BundleRow>()
  for (const row of rows) {
    const key = JSON.stringify([row.desk_id, row.device_class])
    const held = kept.get(key)
    if (!held || (row.user_id === visitorLayoutUser && held.user_id !== visitorLayoutUser)) kept.set(key, row)
  }
  return [...kept.values()].map((row) => ({ ...row, user_id: layoutUser }))
}

export function rekeyDeskBundle(source: DeskBundle, options: Rekeying): { bundle: DeskBundle; ids: Map<string, string> } {
  const ids = newIds(source, options.newId)
  const rewriteRow = (row: BundleRow): BundleRow =>
    Object.fromEntries(
      Object.entries(row)
        .filter(([name]) => !SYNC_COLUMNS.includes(name))
        .map(([name, value]) => [name, typeof value === 'string' ? withOtherIds(value, ids) : value]),
    )
  const tables = Object.fromEntries(
    BUNDLE_TABLES.map((table) => {
      const rows = rowsOf(source, table).map(rewriteRow)
      return [table, table === 'desk_layouts' ? layoutsFor(rows, options) : rows]
    }),
  ) as DeskBundle['tables']
  const withNewId = <Entry extends { id: string }>(entry: Entry): Entry => ({ ...entry, id: ids.get(entry.id) ?? entry.id })
  const { format, formatVersion, exportedAt, desk, counts } = source
  const bundle: DeskBundle = {
    format,
    formatVersion,
    exportedAt,
    desk: { ...desk, id: ids.get(desk.id) ?? desk.id },
    counts,
    tables,
    files: entriesOf<DeskBundle['files'][number]>(source.files).map(withNewId),
    filesOmitted: entriesOf<DeskBundle['filesOmitted'][number]>(source.filesOmitted).map(withNewId),
  }
  return { bundle, ids }
}
