// What a chart or a figure shows, for whoever gets no table with it.
import { type FigureTable, figuresOf, type ShownFigures, tablesOfFigures } from '../../../../shared/charts/shownFigures.ts'
import { api } from '../api/index.ts'

export async function readFigures(kind: string, content: string, isForOthers = false): Promise<ShownFigures> {
  const tables = new Map<string, FigureTable>()
  for (const id of tablesOfFigures(kind, content)) {
    const [table, rows] = await Promise.all([api.tables.get(id), api.tables.listNamedRows(id, undefined, isForOthers)])
    if (table) tables.set(id, { columns: table.schema.columns, rows })
  }
  return figuresOf(kind, content, (id) => tables.get(id) ?? null) ?? { figures: [] }
}
