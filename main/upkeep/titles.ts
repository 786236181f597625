// Names what the user left unnamed: from its own words where they give a title, else by the model when that is allowed.
import { docBodyToText } from '../../shared/contentText/documentText.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { cleanDerivedTitle, deriveTitle, isUntitled, textFromBody } from '../../shared/titles.ts'
import { toWidgetFileRef } from '../../shared/widgetFiles.ts'
import { notify } from '../db/notices.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'
import { getWidgetFile, middleOf, mindmapTitle, WORDED } from '../db/widgetFiles.ts'

const MODEL_MOST = 40
const MODEL_AT_ONCE = 20
const MODEL_TEXT = 400

type Table = 'documents' | 'nodes'
interface Unnamed {
  table: Table
  id: string
  isWidgetFile: boolean
  text: string
  /** The middle of a mind map. */
  isName?: boolean
}
/** Answers a title, or nothing, for each text by its number. */
export type NameTexts = (texts: readonly string[]) => Promise<ReadonlyMap<number, string>>

function isUnnamed(table: Table, id: string, isWidgetFile: boolean): boolean {
  if (isWidgetFile) {
    const file = getWidgetFile(id)
    return file !== null && !file.trashed && (file.titleSource === 'placeholder' || isUntitled(file.title))
  }
  const title = sql<[string], { title: string }>(`SELECT title FROM ${table} WHERE id = ? AND trashed_at IS NULL`).get(id)
  return title !== undefined && isUntitled(title.title)
}

function findUnnamed(): Unnamed[] {
  // Bodies are read only where a title is missing: all of them together take long.
  const documents = sql<[], { id: string; doc_type: string; title: string; source: string | null }>(
    `SELECT id, doc_type, title, CASE WHEN doc_type = 'widget' AND json_valid(body) THEN json_extract(body, '$.titleSource') END AS source
     FROM documents WHERE trashed_at IS NULL AND (length(title) <= 40 OR doc_type = 'widget')`,
  ).all()
  const bodyOf = sqlValue<[string], string>('SELECT body FROM documents WHERE id = ?')
  const found: Unnamed[] = []
  for (const { id, doc_type, title, source } of documents) {
    if (source !== 'placeholder' && !isUntitled(title)) continue
    const body = bodyOf.get(id) ?? ''
    const middle = doc_type === 'widget' ? middleOfMap(body) : null
    const text = middle ?? textFromBody(wordsOf(doc_type, body))
    found.push({ table: 'documents', id, isWidgetFile: doc_type === 'widget', text, isName: middle !== null })
  }
  const desks = sql<[], { id: string; title: string; description: string | null }>(
    "SELECT id, title, description FROM nodes WHERE kind = 'task' AND archived = 0 AND trashed_at IS NULL AND length(title) <= 40",
  ).all()
  const widgets = sql<[string], { kind: string; content: string }>(
    'SELECT kind, content FROM widgets WHERE task_id = ? AND trashed_at IS NULL ORDER BY created_at LIMIT 12',
  )
  for (const { id, title, description } of desks) {
    if (!isUntitled(title)) continue
    const words = [description ?? '', ...widgets.all(id).map(({ kind, content }) => (WORDED.has(kind) ? textFromBody(content) : ''))]
    found.push({ table: 'nodes', id, isWidgetFile: false, text: words.filter(Boolean).join('\n') })
  }
  return found
}

/** What is said about a document in its text, and what each new one begins with. */
const FRAMES: Readonly<Record<string, RegExp>> = {
  slides: /^(?:Slide \d+: )?(?:Title slide$)?/,
  map: /^(?:Page \d+: )?(?:(?:Diagram with \d+ nodes|\d+ connections|Start)$)?/,
  draw: /^(?:Drawing|Layers): .*/,
}

/** What the user wrote: not the frame around it, such as the paper or the theme, nor the names that a new sheet gives its tabs. */
function wordsOf(docType: string, body: string): unknown {
  try {
    if (docType !== 'widget' && docType !== 'sheet') {
      const lines = docBodyToText(docType, JSON.parse(body)).split(docType === 'map' ? /\n|, / : '\n')
      return lines.map((line) => line.replace(FRAMES[docType] ?? '', ''))
    }
    const { kind = '', content, sheets } = JSON.parse(body) as { kind?: string; content?: unknown; sheets?: { rows?: unknown }[] }
    if (docType === 'widget') return WORDED.has(kind) && kind !== 'task-list' ? content : ''
    return headingOf(sheets?.[0]?.rows)
  } catch {
    return ''
  }
}

/** Null for other widgets. */
function middleOfMap(body: string): string | null {
  const file = parseJson(body)
  if (!isObject(file) || file.kind !== 'mindmap') return null
  return middleOf(file.content)
}

/** A heading stands alone in its row. Names of columns, figures and formulas are no title. */
function headingOf(rows: unknown): string {
  if (!Array.isArray(rows)) return ''
  const first = rows.find((row): row is unknown[] => Array.isArray(row) && row.some((cell) => String(cell).trim()))
  const [only = '', ...others] = (first ?? []).map((cell) => String(cell).trim()).filter(Boolean)
  return !others.length && /\p{L}/u.test(only) && !only.startsWith('=') ? only : ''
}

/** The time of the last change stays, so that old things don't move to the top of every list. */
function name({ table, id, isWidgetFile }: Unnamed, title: string, source: 'derived' | 'model'): boolean {
  return inTransaction(() => {
    // The user may have typed one while the model was at work.
    if (!isUnnamed(table, id, isWidgetFile)) return false
    sql(`UPDATE ${table} SET title = ? WHERE id = ?`).run(title, id)
    notify(table === 'nodes' ? 'deskChanged' : 'documentChanged', id)
    if (isWidgetFile) {
      sql("UPDATE documents SET body = json_set(body, '$.titleSource', ?) WHERE id = ?").run(source, id)
      const named = sqlValue<[string, string], string>('UPDATE widgets SET title = ? WHERE sync_group_id = ? RETURNING task_id')
      for (const taskId of named.all(title, toWidgetFileRef(id))) notify('deskChanged', taskId)
    }
    return true
  })
}

export interface TitleBackfill {
  found: number
  derived: number
  byModel: number
  skipped: number
}

export async function runTitleBackfill({ nameTexts }: { nameTexts: NameTexts | null }): Promise<TitleBackfill> {
  const unnamed = findUnnamed()
  const rest: Unnamed[] = []
  let derived = 0
  for (const item of unnamed) {
    const title = item.isName ? mindmapTitle(item.text) : deriveTitle({ text: item.text })
    if (title && name(item, title, 'derived')) derived++
    else if (!title) rest.push(item)
  }
  let byModel = 0
  const readable = nameTexts ? rest.filter(({ text }) => text.trim()).slice(0, MODEL_MOST) : []
  for (let from = 0; nameTexts && from < readable.length; from += MODEL_AT_ONCE) {
    const items = readable.slice(from, from + MODEL_AT_ONCE)
    try {
      const titles = await nameTexts(items.map(({ text }) => text.slice(0, MODEL_TEXT)))
      for (const [at, raw] of titles) {
        const item = items[at]
        const title = cleanDerivedTitle(raw)
        if (item && !isUntitled(title) && name(item, title, 'model')) byModel++
      }
    } catch (error) {
      console.error('[titles] the model gave no titles:', error)
      break
    }
  }
  return { found: unnamed.length, derived, byModel, skipped: unnamed.length - derived - byModel }
}
