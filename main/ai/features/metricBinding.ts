// One figure of a table from a sentence. The model chooses among the tables that exist, and each of its ids is looked up.
import type { BuiltBinding } from '../../../bridge/families/metricBindings.ts'
import { extractJson } from '../../../shared/assistant/looseJson.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Table } from '../../../shared/records/table.ts'
import { sql } from '../../db/statements.ts'
import { listTables } from '../../db/tables.ts'
import { askModel, isReady, type Refused, refused, withoutKey } from './askModel.ts'

const SYSTEM = `You turn a plain-English request into a JSON binding that computes ONE number from a table.
ABSOLUTE CONSTRAINTS:
1. Use ONLY table ids and column ids that appear in the schema given to you. Never invent an id.
2. If no table can answer the request, return {"ok": false, "error": "one sentence saying why"}. Do NOT pick a loosely related table and hope.
3. Never invent filter values that are not implied by the request.
4. Arithmetic aggregations (sum, avg, min, max) are only valid on number columns. Use countTrue for checkboxes, count or countDistinct for text.
SHAPE — return a single JSON object, first character {, last character }:
{"ok": true, "title": "short card title", "binding": {"source": {"kind": "table", "tableId": "..."}, "agg": "count|sum|avg|min|max|countDistinct|countTrue", "columnId": "... (omit for count)", "filters": [{"columnId": "...", "op": "eq|ne|contains|gt|gte|lt|lte|isEmpty|notEmpty|isTrue|isFalse", "value": "..."}], "groupBy": {"columnId": "...", "bucket": "day|week|month|quarter|year"}, "format": "plain|currency|percent", "compact": false, "decimals": 0}, "note": "one sentence on any assumption you made"}
Include groupBy ONLY when the request implies a trend over time or a breakdown. Omit any field you have no basis for.`

function describeTable({ id, title, schema }: Table): string {
  const rows =
    sql<[string], { count: number }>('SELECT count(*) AS count FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL').get(id)?.count ?? 0
  const columns = schema.columns.map((column) => `  - ${column.label} (id: ${column.id}, type: ${column.type})`)
  return [`Table "${title}" (id: ${id}, ${rows} rows)`, ...columns].join('\n')
}

/** The ids that a binding names, in the order of its parts. */
function columnsOf({ columnId, filters, groupBy }: Record<string, unknown>): unknown[] {
  const parts = Array.isArray(filters) ? filters : []
  return [columnId, ...parts.map((filter: unknown) => isObject(filter) && filter.columnId), isObject(groupBy) && groupBy.columnId].filter(
    Boolean,
  )
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

export async function buildMetricBinding(request: string): Promise<BuiltBinding | Refused> {
  if (!isReady()) return withoutKey()
  const tables = listTables()
  if (!tables.length) return refused('There are no tables in this workspace to measure yet.')
  const answer = await askModel({
    purpose: 'email_reply_draft',
    maxTokens: 800,
    system: SYSTEM,
    content: [
      'Available tables:',
      ...tables.map(describeTable),
      `What the user asked for: ${request.trim()}`,
      'Return the binding now.',
    ].join('\n\n'),
  })
  if (!answer.ok) return answer
  const reply = parseJson(extractJson(answer.text) ?? '')
  if (!isObject(reply)) return refused('Could not read the model’s answer.')
  if (reply.ok === false) return refused(textOf(reply.error) || 'No table can answer that.')
  const { binding } = reply
  const table =
    isObject(binding) && isObject(binding.source) ? tables.find(({ id }) => id === (binding.source as { tableId?: unknown }).tableId) : null
  if (!isObject(binding) || !table) return refused('The model chose a table that does not exist.')
  const unknown = columnsOf(binding).filter((id) => !table.schema.columns.some((column) => column.id === id))
  if (unknown.length) return refused(`The model referred to columns that are not in “${table.title}”: ${unknown.join(', ')}`)
  return { ok: true, binding, title: textOf(reply.title), note: textOf(reply.note) }
}
