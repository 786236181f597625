// Columns of a table that somebody else has made.
import { isObject } from '../records/common.ts'

/** A button runs a command on the computer of whoever presses it: what it runs is theirs to say. */
export function columnFromOthers<Column>(column: Column): Column {
  if (!isObject(column) || column.type !== 'button') return column
  const label = isObject(column.config) && typeof column.config.label === 'string' ? column.config.label : 'Run'
  return { ...column, config: { action: 'shell', payload: '', label } }
}
