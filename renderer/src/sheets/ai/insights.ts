// What the assistant reads in a sheet: short insights, and answers to questions about the data.
import { createStore } from 'zustand'
import { columnLetters } from '../../../../shared/sheets/address.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { answered, createAiRequest } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import type { SheetSession } from '../editor/session.ts'
import { namesOf } from './applyAi.ts'

const MOST_ROWS = 200

export interface SheetText {
  text: string | null
  rowCount: number
  truncated: boolean
}

/** The data as a table that a model reads, as far as anything is written or named. */
export function sheetToMarkdownTable({ columns, rows }: Pick<Sheet, 'columns' | 'rows'>): SheetText {
  const names = namesOf({ columns })
  const filled = rows.filter((row) => row.some((text) => text.trim() !== ''))
  const named = names.findLastIndex((name) => name !== '') + 1
  if (!filled.length && !named) return { text: null, rowCount: 0, truncated: false }
  const cell = (text: string) => text.replaceAll('|', '\\|').replaceAll('\n', ' ')
  const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
  const truncated = filled.length > MOST_ROWS
  const lines = [
    line(columns.map((header, c) => cell(header.trim() || columnLetters(c)))),
    line(columns.map(() => '---')),
    ...filled.slice(0, MOST_ROWS).map((row) => line(columns.map((_, c) => cell(row[c] ?? '')))),
    ...(truncated ? ['', `(Showing the first ${MOST_ROWS} of ${filled.length} rows.)`] : []),
  ]
  return { text: lines.join('\n'), rowCount: filled.length, truncated }
}

/** What the cells show. Columns behind the last one in use say nothing. */
export function shownData({ sheet, cellText }: SheetSession): Pick<Sheet, 'columns' | 'rows'> {
  const isFilled = (text: string) => text.trim() !== ''
  const last = sheet.rows.reduce((most, row) => Math.max(most, row.findLastIndex(isFilled)), namesOf(sheet).findLastIndex(isFilled))
  const columns = sheet.columns.slice(0, last + 1)
  return { columns, rows: sheet.rows.map((row, r) => (row.some(isFilled) ? columns.map((_, c) => cellText(r, c)) : [])) }
}

const INSIGHTS =
  'You are looking at a spreadsheet. Read the data below and return a few short, factual insights drawn ONLY from these exact values. Each insight must be supported by the data shown. Do not invent figures, targets, or comparisons that are not present. If the data is too thin to say anything useful, say so plainly. Return formatted HTML only, as a short unordered list of at most five items.'
const ANSWER =
  'Answer the question using ONLY the spreadsheet data below. Base every statement on these exact values and do not invent figures that are not present. If the data does not contain the answer, say so plainly rather than guessing. Return formatted HTML only.'
const NO_DATA =
  'A user asked a question about a spreadsheet, but the spreadsheet currently has no data. Tell them plainly that there is no data to answer from yet, in one short sentence. Return formatted HTML only.'

export interface SheetInsightsState {
  insightsHtml: string | null
  answerHtml: string | null
  lastQuestion: string | null
  /** Insights were asked for, and there was nothing to read. */
  insightsEmpty: boolean
}
const NOTHING: SheetInsightsState = { insightsHtml: null, answerHtml: null, lastQuestion: null, insightsEmpty: false }

export type SheetInsights = ReturnType<typeof createSheetInsights>

export function createSheetInsights(session: SheetSession) {
  const store = createStore<SheetInsightsState>(() => NOTHING)
  const request = createAiRequest()
  const read = () => sheetToMarkdownTable(shownData(session)).text
  const ask = (prompt: string) => request.run(async () => (await answered(api.ai.suggestDocContent({ prompt }))).html)
  return {
    store,
    request,
    async generateInsights() {
      if (request.store.getState().busy) return
      const data = read()
      store.setState({ insightsHtml: null, insightsEmpty: data === null })
      if (data === null) {
        request.refuse(null)
        return
      }
      const insightsHtml = await ask(`${INSIGHTS}\n\n${data}`)
      if (insightsHtml !== undefined) store.setState({ insightsHtml })
    },
    async ask(question: string) {
      const wanted = question.trim()
      if (!wanted || request.store.getState().busy) return
      store.setState({ lastQuestion: wanted, answerHtml: null })
      const data = read()
      const prompt = data === null ? `${NO_DATA}\n\nQuestion: ${wanted}` : `${ANSWER}\n\nQuestion: ${wanted}\n\nSpreadsheet data:\n${data}`
      const answerHtml = await ask(prompt)
      if (answerHtml !== undefined) store.setState({ answerHtml })
    },
  }
}
