// The user's tables and their rows.
import type { WriteOrigin } from '../../shared/records/common.ts'
import type { RowsSince, Table, TableChange, TableDraft, TableRow, TableRowDraft } from '../../shared/records/table.ts'
import { boolean, call, event, number, object, optional, type Page, string } from '../family.ts'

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
  /**
   * The same for somebody who has nothing of what the rows refer to: names stand in place of ids. `isForOthers`: what is this person's alone
   * has none.
   */
  listNamedRows: call<(tableId: string, most?: number, isForOthers?: boolean) => TableRow[]>([string, optional(number), optional(boolean)]),
  /** The names of the columns and then every row, in words: nothing that is referred to stands there as an id. */
  inWords: call<(tableId: string, isForOthers?: boolean) => string[][] | null>([string, optional(boolean)]),
  onRowsChanged: event<[tableId: string]>('tables:rowsChanged'),
  createRow: call<(draft: TableRowDraft, origin?: WriteOrigin) => TableRow>([object, optional(string)]),
  deleteRow: call<(id: string, origin?: WriteOrigin) => boolean>([string, optional(string)]),
  /** Many changes of one table as one write. */
  change: call<(id: string, change: TableChange) => void>([string, object], { large: true }),
  /** For lists that are there already. */
  rowsSince: call<(tableId: string, time: number) => RowsSince>([string, number]),
  /** A title, columns, or that it went to the trash. */
  onChanged: event<[tableId: string]>('tables:changed'),
}

declare module '../api.ts' {
  interface Api {
    readonly tables: Page<typeof tables>
  }
}
