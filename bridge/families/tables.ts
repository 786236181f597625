// The user's tables and their rows.
import type { WriteOrigin } from '../../shared/records/common.ts'
import type { RowsSince, Table, TableChange, TableDraft, TableRow, TableRowDraft } from '../../shared/records/table.ts'
import { any, call, event, number, object, optional, type Page, string } from '../family.ts'

export const tables = {
  list: call<() => Table[]>(null),
  get: call<(id: string) => Table | null>([string]),
  create: call<(draft: TableDraft, origin?: WriteOrigin) => Table>([object, optional(string)]),
  update: call<(id: string, patch: Partial<Pick<Table, 'title' | 'schema'>>, origin?: WriteOrigin) => Table | null>([
    string,
    object,
    optional(string),
  ]),
  delete: call<(id: string, origin?: WriteOrigin) => boolean>([string, optional(string)]),
  /** In their order; only the first ones when `most` is given. */
  listRows: call<(tableId: string, most?: number) => TableRow[]>([string, optional(number)]),
  onRowsChanged: event<[tableId: string]>('tables:rowsChanged'),
  createRow: call<(draft: TableRowDraft, origin?: WriteOrigin) => TableRow>([object, optional(string)]),
  /** The cells replace the row's; with the origin `sync` they are laid over them. */
  updateRow: call<(id: string, patch: Partial<Pick<TableRow, 'cells' | 'sortOrder'>>, origin?: WriteOrigin) => TableRow | null>([
    string,
    object,
    optional(string),
  ]),
  deleteRow: call<(id: string, origin?: WriteOrigin) => boolean>([string, optional(string)]),
  restoreRow: call<(id: string) => TableRow | null>([string]),
  /** Many changes of one table as one write. */
  change: call<(id: string, change: TableChange) => void>([string, object], { large: true }),
  /** For lists that are there already. */
  rowsSince: call<(tableId: string, time: number) => RowsSince>([string, number]),
  /** A title, columns, or that it went to the trash. */
  onChanged: event<[tableId: string]>('tables:changed'),
  reorderRows: call<(tableId: string, ids: string[]) => void>([string, any], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly tables: Page<typeof tables>
  }
}
