// Columns, a formula and rows for a spreadsheet, from a description. Nothing is written: the window shows them first.
import type { FilledRows, FillRequest, FormulaRequest, SuggestedColumns, SuggestedFormula } from '../../../bridge/families/sheet.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { columnLetters } from '../../../shared/sheets/address.ts'
import { extractModelJson, SHEET_DATA_RULE } from '../review/index.ts'
import { askModel, isReady, type Refused, refused, withoutKey } from './askModel.ts'
import { parseSheetColumns, parseSheetRows } from './sheetParse.ts'

const DECLINED = 'Claude declined this request. Try rephrasing it.'
const ONLY_JSON = 'No markdown, no code fences, no prose outside the JSON.'
const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
/**
 * Blanks keep their place here, because the position of a header or cell decides its column
 * letter.
 */
const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.map((text) => String(text ?? '')) : [])
/**
 * For lists of names where the position means nothing, so blanks can go.
 */
const filledTexts = (value: unknown): string[] =>
  textsOf(value)
    .map((text) => text.trim())
    .filter(Boolean)

/**
 * The two strings are outcomes the callers react to: 'unread' is worth another wording, 'cut' a
 * smaller request. Once they are ruled out, the key value tells a result from a refusal.
 */
type Try<T> = { value: T } | 'cut' | 'unread' | Refused
/**
 * One model call with its answer read. The reader returns null for text it can't use; an empty
 * list is not null and counts as a value. A cut answer is never handed to the reader, so half a
 * list can't pass for a whole one.
 */
async function attempt<T>(system: string, content: string, maxTokens: number, read: (text: string) => T | null): Promise<Try<T>> {
  const answer = await askModel({ purpose: 'document', system, content, maxTokens, sentences: { declined: DECLINED } })
  if (!answer.ok) return answer
  if (answer.isCut) return 'cut'
  const value = read(answer.text)
  return value === null ? 'unread' : { value }
}

// ── columns ──────────────────────────────────────────────────────────────────

const COLUMNS = `You design the columns of a spreadsheet. Reply with ONLY a JSON object of the form {"columns": string[]} — an ordered list of clear column header names for the data described. Include as many columns as the data genuinely needs; do not pad with filler. Use concise human labels (e.g. "Owner", "Start date", "Growth %"), not letters. Do not include data rows. ${ONLY_JSON}`
const ONLY_COLUMNS =
  'Output ONLY a JSON array of column header name strings and nothing else. The value must start with [ and end with ]. No object wrapper, no markdown, no commentary.'

/**
 * Asks for an object first and, if that can't be read, once more for a bare array;
 * parseSheetColumns understands both. At most two calls are made.
 */
export async function suggestSheetColumns(request: { prompt: string; existing?: string[] }): Promise<SuggestedColumns | Refused> {
  if (!isReady()) return withoutKey()
  const prompt = textOf(request.prompt)
  if (!prompt) return refused('Describe the data you want.')
  const existing = filledTexts(request.existing)
  const known = existing.length ? `Columns that already exist (keep and extend, do not restate): ${existing.join(', ')}\n` : ''
  const content = `${known}Describe the dataset: ${prompt}`
  let answer = await attempt(COLUMNS, content, 4000, parseSheetColumns)
  // Only an unreadable answer is asked for again. A cut one would meet the same token limit, so it
  // goes straight to the refusal below.
  if (answer === 'unread') answer = await attempt(ONLY_COLUMNS, content, 4000, parseSheetColumns)
  if (answer === 'cut') return refused('That was too many columns to propose at once. Try a narrower request.')
  if (answer === 'unread') return refused('The AI did not return a usable list of columns. Try a simpler description.')
  return 'value' in answer ? { ok: true, columns: answer.value } : answer
}

// ── a formula ────────────────────────────────────────────────────────────────

const FORMULA = `You are a spreadsheet formula assistant. Given a request, the columns, the active cell, and a data sample, reply with ONLY a JSON object: {"formula": string, "explanation": string, "columnsToAdd"?: string[], "tabsToAdd"?: [{"name": string, "purpose": string}]}.
- "formula" MUST start with = and use A1-style references (e.g. =B2-C2, =SUM(B2:B10)). It is written for the active cell.
- Reference real columns by their letter as given. Do NOT use cross-sheet references like Sheet2!A1 — they are not supported.
- "explanation" is one short, plain sentence a non-expert understands.
- Propose "columnsToAdd" ONLY if the calculation genuinely needs a new column to hold its result or an intermediate; give clear header names.
- Propose "tabsToAdd" ONLY if the task truly needs a separate sheet (e.g. a summary tab); keep it rare.
- ${ONLY_JSON}`
const SAMPLE_ROWS = 5

/**
 * Without a formula the whole answer is unreadable, which makes suggestFormula ask again. The
 * other fields are extras: if they are missing or malformed they are left out and the formula
 * still stands.
 */
function readFormula(text: string): SuggestedFormula | null {
  const value = parseJson(extractModelJson(text) ?? '')
  if (!isObject(value)) return null
  const formula = textOf(value.formula)
  if (!formula) return null
  const explanation = textOf(value.explanation)
  const columnsToAdd = filledTexts(value.columnsToAdd)
  // An entry without a name is dropped; one without a purpose stays, with an empty purpose.
  const tabsToAdd = (Array.isArray(value.tabsToAdd) ? value.tabsToAdd : [])
    .filter(isObject)
    .map(({ name, purpose }) => ({ name: textOf(name), purpose: textOf(purpose) }))
    .filter(({ name }) => name)
  // A missing sign is added, so SUM(B2:B9) becomes =SUM(B2:B9). Empty extras leave no key behind.
  return {
    ok: true,
    formula: formula.startsWith('=') ? formula : `=${formula}`,
    ...(explanation && { explanation }),
    ...(columnsToAdd.length && { columnsToAdd }),
    ...(tabsToAdd.length && { tabsToAdd }),
  }
}

/**
 * Describes the sheet in a few lines of text and gives back what readFormula made of the answer.
 * An unreadable answer gets one more try with the strict wording.
 */
export async function suggestFormula(request: FormulaRequest): Promise<SuggestedFormula | Refused> {
  if (!isReady()) return withoutKey()
  const prompt = textOf(request.prompt)
  if (!prompt) return refused('Describe what you want to calculate.')
  // The letter comes from the position, so an unnamed column must still be listed: Item and a
  // blank give A=Item, B=(unnamed).
  const columns = textsOf(request.headers).map((header, at) => `${columnLetters(at)}=${header.trim() || '(unnamed)'}`)
  const sample = (Array.isArray(request.sample) ? request.sample : [])
    .slice(0, SAMPLE_ROWS)
    .map((row, at) => `row ${at + 1}: ${textsOf(row).join(' | ')}`)
  const content = [
    `Columns: ${columns.join(', ') || '(no headers yet)'}`,
    `Active cell: ${textOf(request.activeRef)}`,
    ...(sample.length ? ['Data sample:', ...sample] : []),
    `Request: ${prompt}`,
  ].join('\n')
  const strict = `${FORMULA}\nReturn STRICTLY the JSON object, starting with { and ending with }. Nothing else.`
  let answer = await attempt(FORMULA, content, 2000, readFormula)
  if (answer === 'unread') answer = await attempt(strict, content, 2000, readFormula)
  if (answer === 'cut') return refused('That was too complex to answer in one go. Try a narrower request.')
  if (answer === 'unread') return refused('The AI did not return a usable formula. Try describing the calculation differently.')
  return 'value' in answer ? answer.value : answer
}

// ── rows ─────────────────────────────────────────────────────────────────────

const MOST_CELLS = 2400
/**
 * Wide sheets get smaller batches so that an answer fits into FILL_TOKENS. Up to 40 columns the
 * batch is 60 rows, at 100 columns 24, and from 240 columns on it stays at 10.
 */
const [LEAST_BATCH, MOST_BATCH] = [10, 60]
/**
 * Bounds the loop also when a target is set and batches bring only a few new rows each.
 */
const MOST_BATCHES = 400
/** A model that always fills its batch would go on for ever. */
const MOST_FREE_ROWS = 1000
const FILL_TOKENS = 16_000
/**
 * Characters of first cells that are sent along, counted from the end, so the newest rows are the
 * ones remembered.
 */
const RECALLED = 4000
const WHOLE_ROWS = 3

/**
 * The width is named so that cells line up with the headers. With auto the model is also told to
 * judge for itself when the result is complete, since no row count is given.
 */
const fillRules = (width: number, auto: boolean) =>
  `You generate spreadsheet data as JSON. Reply with ONLY a JSON object of the form {"rows": string[][]}. Each row must be an array of exactly ${width} string cells, one per column, in the column order given. Produce useful values. For a computed column such as a total, rate or growth, put a real spreadsheet formula starting with = that references A1-style cells, for example "=B2/B1-1". ${
    auto
      ? "You are solving the user's problem, not illustrating it. Produce EVERY row the task genuinely requires to be complete and usable — for a project plan, every phase and step with no gaps; for a list, every real item. Do NOT stop at a few sample or explanatory rows, and do NOT pad with filler. "
      : ''
  }${ONLY_JSON}${SHEET_DATA_RULE}`
/**
 * The second wording, for when the first answer couldn't be read. It asks for a bare array, which
 * parseSheetRows takes as well.
 */
const strictFillRules = (width: number) =>
  `Output ONLY a JSON array of rows and nothing else. The value must start with [ and end with ]. Each row is an array of exactly ${width} string cells in the given column order. No object wrapper, no markdown, no code fences, no commentary. Use real spreadsheet formulas starting with = for computed columns.${SHEET_DATA_RULE}`

/** So that later batches go on, and don't begin again. */
function earlierRows(rows: readonly string[][]): string {
  if (!rows.length) return ''
  // One cell per row is a cheap reminder of what exists already; only the last WHOLE_ROWS rows go
  // along in full, to show the pattern and the formulas to continue.
  const firsts = rows.map(([first = '']) => cutText(first, 80)).join(' | ')
  const last = rows.slice(-WHOLE_ROWS).map((row) => row.join(' | '))
  return `First cells of the rows so far: ${firsts.slice(-RECALLED)}\nThe last rows:\n${last.join('\n')}\n`
}

/**
 * Four wordings, by whether a target is set and whether rows exist already. Without a target the
 * model is offered an empty array as its way to say that it has finished; readBatch recognizes
 * that answer.
 */
function instructionFor(done: number, want: number, target: number | null): string {
  if (target === null) {
    return done
      ? `You have produced ${done} rows so far. Continue ONLY with rows that genuinely belong to a complete result; do not repeat earlier rows and do not pad. Return up to ${want} more rows, or an empty rows array if the result is already complete.`
      : `Produce the complete set of rows that fully solves this — every row the task needs, not a sample. Return up to ${want} rows in this response; if more are needed you will be asked to continue.`
  }
  return done
    ? `You have already produced ${done} of ${target} rows. Generate the NEXT ${want} rows that continue the same dataset. Do not repeat earlier rows.`
    : `Generate ${want} rows${target > want ? ` (the first of ${target} total)` : ''}.`
}

/** No more rows are needed when the list is empty. */
const readBatch = (text: string): string[][] | null =>
  parseSheetRows(text) ?? (/"rows"\s*:\s*\[\s*\]|^\s*\[\s*\]\s*$/.test(text) ? [] : null)

/**
 * Collects rows batch by batch until the target is reached, the model has no more to give, or a
 * limit stops it. Each request tells what is there already, because each is a separate call. A
 * failure counts as one only while there are no rows: after that, the rows so far are returned as
 * a success, which may be fewer than were asked for.
 */
export async function fillSheetRange(request: FillRequest): Promise<FilledRows | Refused> {
  if (!isReady()) return withoutKey()
  const prompt = textOf(request.prompt)
  if (!prompt) return refused('Describe the data to generate.')
  const headers = textsOf(request.headers)
  const width = Math.max(1, headers.length)
  // A missing count or one that isn't a number becomes 0, which means no target, just like auto.
  const wanted = Number(request.rangeRows) || 0
  // Auto wins over a given count. Any other number is rounded down but is at least 1, so 0.5 gives
  // one row.
  const target = request.auto || !wanted ? null : Math.max(1, Math.floor(wanted))
  const batch = Math.max(LEAST_BATCH, Math.min(MOST_BATCH, Math.floor(MOST_CELLS / width)))
  const rows: string[][] = []
  // Holds the rows as JSON text, since two arrays with the same cells are not equal to a Set.
  const known = new Set<string>()

  // Reads rows at the moment of the call, so the recalled cells, the count done and the first row
  // number agree. A second call before anything is added asks for the same place again.
  const ask = async (want: number) => {
    const content = [
      `Columns (in order): ${headers.join(', ') || 'A'}`,
      `${earlierRows(rows)}${instructionFor(rows.length, want, target)}`,
      `The first row of this batch is row ${rows.length + 1} of the data, counted from 1: formulas name rows by these numbers.`,
      `Request: ${prompt}`,
    ].join('\n')
    const answer = await attempt(fillRules(width, target === null), content, FILL_TOKENS, readBatch)
    // The retry uses the same content and size and changes only the system text.
    return answer === 'unread' ? attempt(strictFillRules(width), content, FILL_TOKENS, readBatch) : answer
  }
  // The row limit is tested between batches: without a target, a run that stands at 960 rows still
  // starts another batch.
  for (let count = 0; count < MOST_BATCHES && rows.length < (target ?? MOST_FREE_ROWS); count++) {
    // The last batch asks only for the rest: with 120 of 149 rows done, 29.
    const want = target === null ? batch : Math.min(batch, target - rows.length)
    let answer = await ask(want)
    // A cut batch is tried once more at half its size but not below LEAST_BATCH: 60 becomes 30,
    // and 12 becomes 10. A batch of ten or fewer is not tried again.
    if (answer === 'cut' && want > LEAST_BATCH) answer = await ask(Math.max(LEAST_BATCH, Math.floor(want / 2)))
    // Refusals, cut and unreadable answers all end here. With rows in hand the loop just stops and
    // keeps them; otherwise the cause decides what the user is told.
    if (typeof answer === 'string' || !('value' in answer)) {
      if (rows.length) break
      if (answer === 'cut') return refused('The AI could not return even a small batch. Try a narrower request.')
      if (answer === 'unread') {
        return refused('The AI did not return a usable table. Try a simpler request, or add the column headers you want first.')
      }
      return answer
    }
    // Brings each row to the width of the headers: with two columns, a single cell gets an empty
    // one beside it and a third cell is dropped. This must come before the comparison, so that
    // rows are compared in their final form.
    const whole = answer.value.map((row) => Array.from({ length: width }, (_, at) => row[at] ?? ''))
    // Drops rows that an earlier batch already brought. Equal rows within one batch are kept, as
    // they may be real data, so the new rows must be added to known only after this filter.
    const fresh = rows.length ? whole.filter((row) => !known.has(JSON.stringify(row))) : whole
    for (const row of fresh) known.add(JSON.stringify(row))
    rows.push(...fresh)
    // A batch with nothing new ends the work in either mode; otherwise a model that repeats itself
    // would be asked up to MOST_BATCHES times. A short batch ends it only without a target, where
    // it is taken to mean that the result is complete.
    if (!fresh.length || (target === null && answer.value.length < want)) break
  }
  // Reached without rows when the very first answer was a readable but empty list.
  return rows.length ? { ok: true, rows } : refused('The AI returned no rows.')
}
