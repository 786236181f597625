// Finds the rows of tables that may have a query. There are by far the most of them, so the database reads them all in one go.
import { onDatabaseClose } from '../../db/database.ts'
import { onNotice } from '../../db/notices.ts'
import { sql, sqlValue } from '../../db/statements.ts'
import { textConditions } from './like.ts'

type Row = [tableId: string, cells: string]
const OTHER = 'octet_length(cells_json) <> length(cells_json)'

/** Tables with letters beyond the plain ones: only these need the slower look for other capitals and accents. */
let others: Set<string> | null = null
onDatabaseClose(() => {
  others = null
})
onNotice('tableRowsChanged', (id) => {
  if (!others) return
  if (sqlValue<[string], number>(`SELECT 1 FROM zv_rows WHERE table_id = ? AND ${OTHER} LIMIT 1`).get(id)) others.add(id)
  else others.delete(id)
})

export function* rowsWith(text: string, folded: string): Generator<Row> {
  others ??= new Set(sqlValue<[], string>(`SELECT DISTINCT table_id FROM zv_rows WHERE ${OTHER}`).all())
  const { plain, plainArgs, other, otherArgs } = textConditions('cells_json', text, folded)
  const find = (where: string) => sql<string[], Row>(`SELECT table_id, cells_json FROM zv_rows WHERE trashed_at IS NULL AND ${where}`).raw()
  if (/^[\x20-\x7e]*$/.test(folded)) yield* find(plain).iterate(...plainArgs)
  if (others.size)
    yield* find(`table_id IN (SELECT value FROM json_each(?)) AND ${other}`).iterate(JSON.stringify([...others]), ...otherArgs)
}
