// Tables that were taken off their desk, by hand or by Undo. The table itself stays for whoever brings its widget back, but a find
// would lead to a desk that does not have it.
import { sqlValue } from '../db/statements.ts'

export const removedTables = (): Set<string> =>
  new Set(
    sqlValue<[], string>(
      `SELECT content FROM widgets WHERE kind = 'table' AND trashed_at IS NOT NULL
       EXCEPT SELECT content FROM widgets WHERE kind = 'table' AND trashed_at IS NULL`,
    ).all(),
  )
