// Which stored files the rows of bundled tables hold.
import type { BundleRow } from '../../shared/sharing/bundle.ts'
import { filesInCells } from '../../shared/widgetContent/names.ts'
import { readCells, readSchema } from '../db/tables.ts'

/** One list for each row. */
export function filesInRows(tables: readonly BundleRow[], rows: readonly BundleRow[]): string[][] {
  const columns = new Map(tables.map(({ id, schema_json }) => [id, readSchema(String(schema_json)).columns]))
  return rows.map(({ table_id, cells_json }) => filesInCells(columns.get(table_id) ?? [], readCells(String(cells_json))))
}
