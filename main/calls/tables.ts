import type { tables } from '../../bridge/families/tables.ts'
import { byOrigin } from '../db/origin.ts'
import { listNamedRows, tableInWords } from '../db/references.ts'
import {
  changeTable,
  createRow,
  createTable,
  deleteRow,
  deleteTable,
  getTable,
  listRows,
  listTables,
  rowsSince,
  updateTable,
} from '../db/tables.ts'
import { namesForAllIn } from '../knowledge/content/index.ts'
import { followParted } from '../sync/begunRows.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof tables> = {
  list: () => listTables(),
  get: getTable,
  create: (draft, origin) => byOrigin(origin, () => createTable(draft)),
  update: (id, patch, origin) => byOrigin(origin, () => updateTable(id, patch)),
  delete: (id, origin) => byOrigin(origin, () => deleteTable(id)),
  listRows,
  listNamedRows: (id, most, isForOthers) => listNamedRows(id, most, isForOthers ? namesForAllIn(id) : undefined),
  inWords: (id, isForOthers) => tableInWords(id, isForOthers ? namesForAllIn(id) : undefined),
  createRow: (draft, origin) => byOrigin(origin, () => createRow(draft)),
  deleteRow: (id, origin) => byOrigin(origin, () => deleteRow(id)),
  change: (id, change) => changeTable(id, followParted(id, change)),
  rowsSince,
}
