// What a browsing run has found, as proposals: a table of the records and a note with the answer.

import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { coerceCellValue } from '../../../../shared/cellValues.ts'
import { cutText } from '../../../../shared/cutText.ts'
import { counted } from './types.ts'

export interface BrowseFindings {
  /** Texts by field. */
  records: readonly Readonly<Record<string, string>>[]
  /** In the order of the columns. */
  fields: readonly string[]
  answer: string
}
type InferredType = 'text-short' | 'text-long' | 'number' | 'date'
export interface FindingsPlan {
  table: { title: string; columns: { label: string; type: InferredType }[]; rows: BrowseFindings['records'] } | null
  note: { title: string; markdown: string } | null
}

const LONGEST_TITLE = 60
const LONG_TEXT = 60

const upperFirst = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

export function titleFromTask(task: string, fallback: string): string {
  const title = task
    .trim()
    .replace(/^(?:please\s+)?(?:can you\s+)?(?:go\s+)?(?:and\s+)?/i, '')
    .replace(/\s+(?:and\s+then|and|then)\s+(?:put|add|place|save|record|write)\b.*$/is, '')
    .replace(/^(?:find|research|look up|search for|get|gather|collect)\s+/i, '')
    .replace(/[.?!]+$/, '')
    .trim()
  if (!title) return fallback
  const whole = upperFirst(title)
  return whole.length > LONGEST_TITLE ? `${cutText(whole, LONGEST_TITLE - 3)}…` : whole
}

export const humaniseField = (key: string): string =>
  upperFirst(
    key
      .replace(/[_-]+/g, ' ')
      .replace(/([\p{Ll}\d])(\p{Lu})/gu, '$1 $2')
      .replace(/\s+/g, ' ')
      .trim(),
  )

const NUMBER = /^-?[\d,]+(?:\.\d+)?$/
const DATE = /^(?:\d{4}-\d{2}-\d{2}.*|\d{1,2}[/-]\d{1,2}[/-]\d{2,4})$/s

export function inferColumnType(values: readonly string[]): InferredType {
  const given = values.map((value) => value.trim()).filter((value) => value)
  if (!given.length || given.every((value) => /^https?:\/\//i.test(value))) return 'text-short'
  // Telephone numbers and postcodes would lose their first zero, and odd dates would become empty cells.
  const isKept = (type: InferredType) => given.every((value) => !/^-?0\d/.test(value) && coerceCellValue(type, value) !== null)
  if (given.every((value) => NUMBER.test(value)) && isKept('number')) return 'number'
  if (given.every((value) => DATE.test(value)) && given.every((value) => coerceCellValue('date', value) !== null)) return 'date'
  return given.reduce((sum, value) => sum + value.length, 0) / given.length > LONG_TEXT ? 'text-long' : 'text-short'
}

export function planFindingsWidgets({ records, fields, answer }: BrowseFindings, task: string): FindingsPlan {
  const title = titleFromTask(task, 'Browsing results')
  const columns = fields.map((field) => ({
    label: humaniseField(field),
    type: inferColumnType(records.map((record) => record[field] ?? '')),
  }))
  const table = records.length && fields.length ? { title, columns, rows: records } : null
  const markdown = answer.trim()
  return { table, note: markdown ? { title: table ? `${title} — what this shows` : title, markdown } : null }
}

export const hasPlaceableFindings = ({ table, note }: FindingsPlan): boolean => !!table?.rows.length || !!note?.markdown

export function planFindingsProposals(findings: BrowseFindings, task: string, deskId?: string | null): ChatProposal[] {
  const { table, note } = planFindingsWidgets(findings, task)
  const desk = deskId ? { deskId } : {}
  const proposals: ChatProposal[] = []
  if (table) {
    const { title, columns } = table
    proposals.push({ id: 'browse-table', kind: 'create-table', title, columns, reason: 'What the browsing run found', ...desk })
    for (const [at, record] of table.rows.entries()) {
      const cells = columns.flatMap(({ label }) => {
        const field = findings.fields.find((one) => humaniseField(one) === label)
        const value = field && record[field]
        return value ? [[label, value] as const] : []
      })
      if (cells.length) {
        proposals.push({ id: `browse-row-${at}`, kind: 'add-table-row', tableId: '$browse-table', cells: Object.fromEntries(cells) })
      }
    }
  }
  if (note) {
    const { title, markdown: content } = note
    const reason = 'What the browsing run concluded'
    proposals.push({ id: 'browse-note', kind: 'create-widget', widgetKind: 'markdown', title, content, reason, ...desk })
  }
  return proposals
}

export function describePlacement({ records, fields, answer }: BrowseFindings): string {
  const clauses: string[] = []
  if (records.length) {
    clauses.push(`Put ${counted(records.length, 'result')} into a table${fields.length ? ` of ${counted(fields.length, 'column')}` : ''}`)
  }
  if (answer.trim()) clauses.push(clauses.length ? 'with a summary beside it' : 'Wrote up what it found')
  return clauses.length ? `${clauses.join(', ')}.` : 'Nothing was found to place.'
}
