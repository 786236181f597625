// All titles of work widgets and documents in memory, folded: there are tens of thousands, and every typed letter asks for them.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { onDatabaseClose } from '../../db/database.ts'
import { onNotice } from '../../db/notices.ts'
import { sql } from '../../db/statements.ts'
import { fold } from '../ranking/fold.ts'
import { scoreFolded, wholeWords } from './text.ts'

interface Titled {
  id: string
  title: string
  at: number
}
export interface TitleList {
  /** The best first, and the newest of equal ones. */
  find(query: string): Promise<string[]>
}

const PAGE = 2000

/** `condition` says which rows have a title that is looked for. */
function titleList(table: 'widgets' | 'documents', notice: 'widgetChanged' | 'documentChanged', condition: string): TitleList {
  const select = `SELECT id, title, updated_at AS at FROM ${table} WHERE`
  let titles = new Map<string, Titled>()
  let loading: Promise<void> | null = null
  onDatabaseClose(() => {
    titles = new Map()
    loading = null
  })
  const keep = ({ id, title, at }: Titled) => void titles.set(id, { id, title: fold(title.trim()), at })
  onNotice(notice, (id) => {
    if (!loading) return
    const row = sql<[string], Titled>(`${select} id = ? AND ${condition}`).get(id)
    if (row) keep(row)
    else titles.delete(id)
  })
  const load = async () => {
    const own = titles
    for (let after = ''; own === titles; ) {
      const rows = sql<[string], Titled>(`${select} id > ? AND ${condition} ORDER BY id LIMIT ${PAGE}`).all(after)
      rows.forEach(keep)
      after = rows.at(-1)?.id ?? ''
      if (rows.length < PAGE) return
      await nextTurn()
    }
  }
  return {
    async find(query) {
      loading ??= load()
      await loading
      const found: { entry: Titled; score: number }[] = []
      const words = query.split(' ')
      for (const entry of titles.values()) {
        if (!words.every((word) => entry.title.includes(word))) continue
        const score = scoreFolded(entry.title, '', query)
        if (score) found.push({ entry, score: score + wholeWords(entry.title, query) })
      }
      return found.sort((a, b) => b.score - a.score || b.entry.at - a.entry.at).map(({ entry }) => entry.id)
    },
  }
}

export const widgetTitles = titleList('widgets', 'widgetChanged', "trashed_at IS NULL AND archived = 0 AND title <> ''")
export const documentTitles = titleList('documents', 'documentChanged', "trashed_at IS NULL AND archived = 0 AND title <> ''")
