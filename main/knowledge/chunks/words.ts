// All words of the index of passages in memory, so that a search also looks inside words: compounds, and scripts without spaces.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { getDb, onDatabaseClose } from '../../db/database.ts'
import { sqlValue } from '../../db/statements.ts'
import { fold } from '../ranking/fold.ts'

const PAGE = 500
const MOST = 60

/** One word a line. Where the index keeps an accent, the folded word stands before it. */
let lines = ''
let added = new Set<string>()
let loading: Promise<void> | null = null
onDatabaseClose(() => {
  lines = ''
  added = new Set()
  loading = null
})

const lineOf = (word: string): string => {
  const folded = fold(word)
  return folded === word ? word : `${folded}\t${word}`
}

async function load(): Promise<void> {
  getDb().exec('CREATE VIRTUAL TABLE IF NOT EXISTS temp.zv_chunk_words USING fts5vocab(main, zv_chunks_fts, row)')
  const own = added
  const pages: string[] = []
  for (let after = ''; own === added; ) {
    const page = sqlValue<[string], string>(`SELECT term FROM temp.zv_chunk_words WHERE term > ? ORDER BY term LIMIT ${PAGE}`).all(after)
    const last = page.at(-1)
    if (last === undefined) break
    pages.push(page.map(lineOf).join('\n'))
    after = last
    await nextTurn()
  }
  if (own === added) lines = `\n${pages.join('\n')}\n`
}

export function loadWords(): Promise<void> {
  loading ??= load().catch((error) => {
    loading = null
    throw error
  })
  return loading
}

/** New text is found at once. Words that no text has any more find nothing. */
export function addWords(text: string): void {
  if (loading) for (const word of text.toLowerCase().match(/[\p{L}\p{N}\p{Co}]+/gu) ?? []) added.add(lineOf(word))
}

/** The words that have the folded query anywhere inside. */
export async function wordsWith(query: string): Promise<string[]> {
  await loadWords()
  const found = new Set<string>()
  const take = (line: string) => found.add(line.slice(line.indexOf('\t') + 1))
  for (let at = lines.indexOf(query); at >= 0 && found.size < MOST; ) {
    const end = lines.indexOf('\n', at)
    take(lines.slice(lines.lastIndexOf('\n', at) + 1, end))
    at = lines.indexOf(query, end)
  }
  for (const line of added) if (found.size < MOST && line.includes(query)) take(line)
  return [...found]
}
