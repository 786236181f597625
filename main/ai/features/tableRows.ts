// Rows for a table, and the columns it lacks, from a description. Nothing is written: the window checks each cell first.
import type { SuggestedRows } from '../../../bridge/families/ai.ts'
import { extractJson } from '../../../shared/assistant/looseJson.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { TableColumn } from '../../../shared/records/table.ts'
import { getTable } from '../../db/tables.ts'
import { DATA_RESEARCH_RULE } from '../prompt/index.ts'
import { askModel, isReady, type Refused, refused, withoutKey } from './askModel.ts'

const MOST = 20
const TOKENS = 8192
const SCAFFOLD = new Set(['Name', 'Done', 'Title', 'Status'])
const LINE = '═'.repeat(40)
const section = (title: string, lines: readonly string[]) => [LINE, title, LINE, ...lines].join('\n')

const COLUMN_DECISION = section('COLUMN DECISION (read this carefully)', [
  'Before you generate rows, decide whether the current schema fits the prompt. A generic empty scaffold (only Name/Done/Title/Status) means the user has not set up columns yet: propose the columns the prompt needs via "columnsToAdd". This is the EXPECTED case for fresh tables.',
  'Propose fields the prompt clearly implies: "podcast episodes" needs Title, Duration, Host, Status, Release Date; "contacts" needs Name, Email, Company; "expenses" needs Date, Amount, Category, Notes. The user can reject if not needed.',
  'Skip "columnsToAdd" only when the schema genuinely covers the prompt. When in doubt, propose.',
])
const outputRules = (count: number) =>
  section('OUTPUT RULES', [
    'Reply with a SINGLE JSON object: { "columnsToAdd": [...], "rows": [ {…} ] }. NO prose. NO code fences.',
    'Each entry of "columnsToAdd" is { "label": "…", "type": "…", "options": ["…"]? }.',
    'Valid types: text-short, text-long, number, checkbox, single-select, multi-select, date.',
    'Proposed select columns MUST include "options".',
    'The keys of a row are column LABELS, of existing or proposed columns. Proposed columns MUST be filled in the rows.',
    'For checkbox columns use true/false. For number, use a JSON number. For dates, ISO 8601 (YYYY-MM-DD).',
    'The value of a select column MUST be one of its options; multi-select takes an array.',
    'For text columns, keep values under 80 chars (unless column is "text-long").',
    count
      ? `Generate exactly ${count} row(s) unless the prompt clearly specifies a different count.`
      : 'Generate as many rows as the prompt naturally implies — could be 3, could be 20. Use judgement, no fixed count.',
  ])
const SCAFFOLD_HINT =
  '⚠ The current schema is the default scaffold — you SHOULD propose columns unless the prompt explicitly asks to only use Name/Done.'

function describeColumn({ label, type, config }: TableColumn): string {
  const options = config?.options?.map((option) => `"${option.label}"`) ?? []
  return `  - "${label}" — ${type}${options.length ? ` (one of: ${options.join(', ')})` : ''}`
}

/** A count of 0 leaves it to the model. */
export async function suggestTableRows(tableId: string, request: string, count = 0): Promise<SuggestedRows | Refused> {
  if (!isReady()) return withoutKey()
  const prompt = request.trim()
  if (!prompt) return refused('Prompt is empty.')
  const table = getTable(tableId)
  if (!table) return refused('Table not found.')
  const { columns } = table.schema
  const isScaffold = columns.length <= 2 && columns.every(({ label }) => SCAFFOLD.has(label))
  const answer = await askModel({
    purpose: 'setup',
    maxTokens: TOKENS,
    system: [
      'You are an in-table AI assistant. The user wants you to populate a typed table from a free-form prompt. You receive the table title, the CURRENT schema, and the prompt.',
      COLUMN_DECISION,
      outputRules(count && Math.min(MOST, Math.max(1, Math.round(count)))) + (isScaffold ? `\n${SCAFFOLD_HINT}` : '') + DATA_RESEARCH_RULE,
    ].join('\n\n'),
    content: [
      `Table: "${table.title}"`,
      `Current columns:\n${columns.map(describeColumn).join('\n')}`,
      `Prompt: ${prompt}`,
      'Return the JSON now:',
    ].join('\n\n'),
  })
  if (!answer.ok) return answer
  if (!answer.text) return refused('Empty response from model')
  const json = extractJson(answer.text)
  const value = json === null ? null : parseJson(json)
  if (!isObject(value)) return refused('Model did not return JSON')
  const { rows, columnsToAdd } = value
  if (!Array.isArray(rows)) return refused('Model JSON missing "rows" array')
  return { ok: true, rows, ...(Array.isArray(columnsToAdd) && { columnsToAdd }) }
}
