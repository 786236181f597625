// Where the search over everything looks. Each place gives its own hits; one that fails leaves the others alone.
import { formatDayOfWeek, formatTime } from '../../../shared/dates.ts'
import { parseBrief } from '../../../shared/meetings/records.ts'
import type { SearchHit } from '../../../shared/records/searchHit.ts'
import { isWholeDays } from '../../../shared/records/timeBlock.ts'
import { onDatabaseClose } from '../../db/database.ts'
import { listOwnKnowledge, rankKnowledge } from '../../db/knowledge.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { DESK_OF_TABLE } from '../../db/shown.ts'
import { sql, sqlLists, sqlValue } from '../../db/statements.ts'
import { searchTyped } from '../chunks/store.ts'
import { semanticSearchKnowledge } from '../entries/index.ts'
import { passageSearchDocuments } from '../passages/index.ts'
import { fold } from '../ranking/fold.ts'
import { meanings } from '../vectors/index.ts'
import { mayContain } from './like.ts'
import { rowWith, tablesWith } from './rows.ts'
import { bestOf, contentToText, cutText, makeSnippet, scoreMatch, semanticHitScore } from './text.ts'
import { documentTitles, widgetTitles } from './titles.ts'

export const PER_CATEGORY = 20
/** Passages looked through for that many hits: several may be of one source, or of a desk in the trash. */
const PASSAGES = 3 * PER_CATEGORY

export interface Query {
  text: string
  folded: string
  words: readonly string[]
}
export type Category = (query: Query) => SearchHit[] | Promise<SearchHit[]>
type Found = { id: string; title: string }

const rows = <Row>(statement: string, ...args: unknown[]): Row[] => sql<unknown[], Row>(statement).all(...args)
const byIds = <Row extends Found>(statement: string, ids: readonly string[]): Row[] => {
  const found = new Map(rows<Row>(statement, JSON.stringify(ids)).map((row) => [row.id, row]))
  return ids.flatMap((id) => found.get(id) ?? [])
}
const DESK_IS_LIVE = 'n.trashed_at IS NULL AND n.archived = 0'
const IN_LIST = 'IN (SELECT value FROM json_each(?))'

/** A condition that admits every row with all words of the query in these columns, and few others. */
function mayHave(columns: readonly string[], { text, words }: Query): { condition: string; args: string[] } {
  const typed = text.split(' ')
  const parts = words.map((word, at) => columns.map((column) => mayContain(column, typed[at] ?? word, word)))
  return {
    condition: parts.map((each) => `(${each.map(({ condition }) => condition).join(' OR ')})`).join(' AND '),
    args: parts.flat().flatMap(({ args }) => args),
  }
}

const desks: Category = (query) => {
  const { condition, args } = mayHave(['n.title', 'n.description'], query)
  const found = rows<Found & { kind: 'folder' | 'task'; description: string }>(
    `SELECT n.id, n.kind, n.title, n.description FROM nodes n WHERE n.kind IN ('folder', 'task') AND ${DESK_IS_LIVE} AND ${condition}
     ORDER BY n.updated_at DESC`,
    ...args,
  )
  const scored = found.map((node) => ({ ...node, score: scoreMatch(node.title, node.description, query.folded) }))
  return bestOf(scored, query.folded, PER_CATEGORY).map(({ id, kind, title, description, score }) => {
    const snippet = makeSnippet(description || title, query.text)
    return { type: kind, id, title: title || (kind === 'folder' ? 'Untitled folder' : 'Untitled task'), snippet, score }
  })
}

/** Whatever was captured, done or not: people look for their own words. */
const thoughts: Category = (query) => {
  const { condition, args } = mayHave(['n.title', 'n.description'], query)
  const found = rows<Found & { description: string }>(
    `SELECT n.id, n.title, n.description FROM nodes n WHERE n.kind = 'work_item' AND n.org_id = ? AND n.trashed_at IS NULL AND ${condition}
     ORDER BY n.updated_at DESC`,
    getActiveOrgId(),
    ...args,
  )
  const scored = found.map((item) => ({ ...item, score: scoreMatch(item.title, item.description, query.folded) }))
  return bestOf(scored, query.folded, PER_CATEGORY).map(({ id, title, description, score }) => ({
    type: 'work-item',
    id,
    title: title || 'Untitled',
    snippet: description && makeSnippet(description, query.text),
    score,
  }))
}

interface WidgetRow extends Found {
  kind: string
  taskId: string
  content: string
}
function* inParts<T>(items: readonly T[], size: number): Generator<T[]> {
  for (let at = 0; at < items.length; at += size) yield items.slice(at, at + size)
}
const widgets: Category = async ({ text, folded, words }) => {
  const hits: SearchHit[] = []
  /** `passages`: what was found of them, as people read it. */
  const take = (ids: readonly string[], passages?: ReadonlyMap<string, string>) => {
    const found = byIds<WidgetRow>(
      `SELECT w.id, w.kind, w.title, w.task_id AS taskId, w.content FROM widgets w JOIN nodes n ON n.id = w.task_id
       WHERE w.id ${IN_LIST} AND w.trashed_at IS NULL AND w.archived = 0 AND ${DESK_IS_LIVE}`,
      ids,
    )
    for (const { id, kind, title, taskId, content } of found) {
      const body = passages?.get(id) ?? contentToText(content)
      const score = scoreMatch(title, body, folded)
      const snippet = makeSnippet(body || title, text)
      if (score) hits.push({ type: 'widget', id, title: title || `${kind} work widget`, snippet, score, taskId, widgetKind: kind })
    }
  }
  const titled = await widgetTitles.find(folded)
  for (const ids of inParts(titled, PER_CATEGORY)) {
    if (hits.length >= PER_CATEGORY) break
    take(ids)
  }
  if (hits.length < PER_CATEGORY) {
    const known = new Set(titled)
    const said = await searchTyped({ words, sourceType: 'widget', limit: PASSAGES })
    const passages = new Map(said.toReversed().map(({ sourceId, text }) => [sourceId, text]))
    take(
      [...new Set(said.map(({ sourceId }) => sourceId))].filter((id) => !known.has(id)),
      passages,
    )
  }
  return bestOf(hits, folded, PER_CATEGORY)
}

const CONTACT_WORDS = ['name', 'email', 'phone', 'company', 'role', 'address', 'notes'] as const
/** People are found on the desks whose widget shows them, all of a desk together. */
const contacts: Category = (query) => {
  const { condition, args } = mayHave(
    CONTACT_WORDS.map((column) => `c.${column}`),
    query,
  )
  const found = rows<Record<(typeof CONTACT_WORDS)[number], string | null> & { widgetId: string; taskId: string }>(
    `SELECT ${CONTACT_WORDS.map((column) => `c.${column}`).join(', ')}, min(w.id) AS widgetId, w.task_id AS taskId FROM contacts c
     JOIN contact_links l ON l.contact_id = c.id JOIN nodes n ON n.id = l.node_id
     JOIN widgets w ON w.task_id = n.id AND w.kind = 'contacts' AND w.trashed_at IS NULL AND w.archived = 0
     WHERE ${DESK_IS_LIVE} AND ${condition} GROUP BY c.id, n.id ORDER BY c.updated_at DESC`,
    ...args,
  )
  const hits = new Map<string, SearchHit>()
  for (const { widgetId: id, taskId, name, ...others } of found) {
    const title = name ?? ''
    const said = Object.values(others).filter(Boolean).join(' · ')
    const score = scoreMatch(title, said, query.folded)
    const before = hits.get(id)
    if (!score) continue
    if (before) hits.set(id, { ...before, title: `${before.title}, ${title}`, score: Math.max(before.score, score) })
    else hits.set(id, { type: 'widget', id, title, snippet: makeSnippet(said, query.text), score, taskId, widgetKind: 'contacts' })
  }
  return bestOf([...hits.values()], query.folded, PER_CATEGORY)
}

const documents: Category = async ({ text, folded, words }) => {
  const titled = (await documentTitles.find(folded)).slice(0, PASSAGES)
  const said = titled.length < PER_CATEGORY ? await searchTyped({ words, sourceType: 'document', limit: PASSAGES }) : []
  const passages = new Map(said.toReversed().map(({ sourceId, text }) => [sourceId, text]))
  const found = byIds<Found & { docType: string }>(
    `SELECT d.id, d.title, d.doc_type AS docType FROM documents d WHERE d.id ${IN_LIST} AND d.archived = 0 AND d.trashed_at IS NULL
     AND NOT (d.doc_type = 'widget' AND EXISTS (SELECT 1 FROM widgets i WHERE i.sync_group_id = 'wf:' || d.id AND i.trashed_at IS NULL))`,
    [...new Set([...titled, ...said.map(({ sourceId }) => sourceId)])],
  )
  const scored = found.map((document) => {
    const body = passages.get(document.id) ?? ''
    return { ...document, body, score: scoreMatch(document.title, body, folded) }
  })
  return bestOf(scored, folded, PER_CATEGORY).map(({ id, title, docType, body, score }) => {
    const snippet = makeSnippet(body || title, text)
    return { type: 'document', id, title: title || 'Untitled document', snippet, score, docType }
  })
}

const tableRows: Category = async ({ text, folded }) => {
  const tables = rows<Found & { taskId: string }>(
    `SELECT t.id, t.title, n.id AS taskId FROM zv_tables t JOIN nodes n ON n.id = ${DESK_OF_TABLE}
     WHERE t.trashed_at IS NULL AND ${DESK_IS_LIVE} ORDER BY t.updated_at DESC`,
  )
  const left = new Map(tables.map((table) => [table.id, table]))
  const hits: SearchHit[] = []
  const add = ({ id, title, taskId }: (typeof tables)[number], text: string, score: number) => {
    left.delete(id)
    hits.push({ type: 'table-row', id, title: title || 'Table', snippet: text, score, taskId })
  }
  for (const table of tables) {
    const score = scoreMatch(table.title, '', folded)
    if (score) add(table, makeSnippet(table.title, text), score)
  }
  if (hits.length >= PER_CATEGORY) return bestOf(hits, folded, PER_CATEGORY)
  for await (const id of tablesWith([...left.keys()], folded)) {
    const table = left.get(id)
    const said = table && rowWith(id, text, folded)
    if (said) add(table, makeSnippet(said, text), scoreMatch(table.title, said, folded) || 90)
    if (hits.length >= PER_CATEGORY) break
  }
  return bestOf(hits, folded, PER_CATEGORY)
}

/** By table. To look for the file of one takes as long as reading all work widgets in Files. */
let filesOfTables = new Map<string, string>()
onDatabaseClose(() => {
  filesOfTables = new Map()
})
type TableFile = Found & { tableId: string }

function filesOf(tableIds: readonly string[]): TableFile[] {
  if (tableIds.some((id) => !filesOfTables.has(id))) {
    const found = sqlLists<[], [tableId: string, fileId: string]>(
      `SELECT json_extract(body, '$.content'), id FROM documents WHERE doc_type = 'widget' AND trashed_at IS NULL AND archived = 0
       AND json_valid(body) AND json_extract(body, '$.kind') = 'table'`,
    ).all()
    filesOfTables = new Map([...tableIds.map((id) => [id, ''] as const), ...found])
  }
  const live = byIds<Found>(
    `SELECT id, title FROM documents WHERE id ${IN_LIST} AND trashed_at IS NULL AND archived = 0`,
    tableIds.flatMap((id) => filesOfTables.get(id) || []),
  )
  const known = new Map(live.map((file) => [file.id, file]))
  return tableIds.flatMap((tableId) => {
    const file = known.get(filesOfTables.get(tableId) ?? '')
    // It may have another one by now.
    if (!file) filesOfTables.delete(tableId)
    return file ? [{ ...file, tableId }] : []
  })
}

/** Of tables that are in Files alone the index has the first rows. */
const rowsInFiles: Category = async ({ text, folded }) => {
  const loose = sqlValue<[string], string>(
    `SELECT t.id FROM zv_tables t WHERE t.org_id = ? AND t.trashed_at IS NULL AND ${DESK_OF_TABLE} IS NULL ORDER BY t.updated_at DESC`,
  ).all(getActiveOrgId())
  const told: string[] = []
  for await (const id of tablesWith(loose, folded)) told.push(id)
  const byTable = new Map((told.length ? filesOf(told) : []).map((file) => [file.tableId, file]))
  const hits: SearchHit[] = []
  for (const [tableId, file] of byTable) {
    const said = rowWith(tableId, text, folded)
    if (!said) continue
    const score = scoreMatch(file.title, said, folded) || 90
    hits.push({ type: 'document', id: file.id, title: file.title || 'Table', snippet: makeSnippet(said, text), score, docType: 'widget' })
    if (hits.length >= PER_CATEGORY) break
  }
  return bestOf(hits, folded, PER_CATEGORY)
}

type FoundFile = Found & { kind: string }
const FILE_NAME = "coalesce(nullif(display_name, ''), original_name)"
const files: Category = async (query) => {
  const { text, folded, words } = query
  const { condition, args } = mayHave([FILE_NAME], query)
  const named = rows<FoundFile>(
    `SELECT id, kind, ${FILE_NAME} AS title FROM zv_files WHERE kind <> 'doc' AND trashed_at IS NULL AND ${condition}
     ORDER BY coalesce(updated_at, created_at) DESC`,
    ...args,
  )
  const said = named.length < PER_CATEGORY ? await searchTyped({ words, sourceType: 'file', limit: PASSAGES }) : []
  const passages = new Map(said.toReversed().map(({ sourceId, text }) => [sourceId, text]))
  const others = byIds<FoundFile>(`SELECT id, kind, ${FILE_NAME} AS title FROM zv_files WHERE id ${IN_LIST} AND trashed_at IS NULL`, [
    ...passages.keys(),
  ])
  const found = new Map([...others, ...named].map((file) => [file.id, file]))
  const scored = [...found.values()].map((file) => {
    const body = passages.get(file.id) ?? ''
    return { ...file, body, score: scoreMatch(file.title, body, folded) }
  })
  return bestOf(scored, folded, PER_CATEGORY).map(({ id, kind, title, body, score }) => ({
    type: 'file',
    ...(kind === 'folder' && { isFolder: true }),
    id,
    title,
    snippet: body && makeSnippet(body, text),
    score,
  }))
}

const knowledge: Category = ({ text, folded }) =>
  rankKnowledge(listOwnKnowledge(), text, PER_CATEGORY).map(({ id, title, body, tags }) => ({
    type: 'knowledge',
    id,
    title: title || 'Untitled entry',
    snippet: makeSnippet(body || tags.join(' ') || title, text),
    score: scoreMatch(title, `${body} ${tags.join(' ')}`, folded),
  }))

/** Of a thing that comes again and again only the next time, or the last one when there is none to come. */
function nearestOfEach<Event extends { title: string; startMs: number }>(events: readonly Event[], now: number): Event[] {
  const nearest = new Map<string, Event>()
  for (const event of events) {
    const name = fold(event.title)
    const known = nearest.get(name)
    const isNearer = !known || (event.startMs >= now && (known.startMs < now || event.startMs < known.startMs))
    if (isNearer || (event.startMs < now && known.startMs < now && event.startMs > known.startMs)) nearest.set(name, event)
  }
  return [...nearest.values()]
}
const events: Category = (query) => {
  const { condition, args } = mayHave(['title'], query)
  const found = rows<Found & { startMs: number; durationMin: number }>(
    `SELECT id, title, start_ms AS startMs, duration_min AS durationMin FROM time_blocks WHERE org_id = ? AND trashed_at IS NULL AND ${condition} ORDER BY start_ms DESC`,
    getActiveOrgId(),
    ...args,
  )
  const scored = nearestOfEach(found, Date.now()).map((event) => ({ ...event, score: scoreMatch(event.title, '', query.folded) }))
  return bestOf(scored, query.folded, PER_CATEGORY).map(({ id, title, startMs, durationMin, score }) => ({
    type: 'event',
    id,
    title: title || 'Untitled block',
    snippet: isWholeDays({ startMs, durationMin }) ? formatDayOfWeek(startMs) : `${formatDayOfWeek(startMs)}, ${formatTime(startMs)}`,
    score,
    startMs,
  }))
}

/** Titles first, then the newest; only texts that may have the query come into memory. */
function longTexts(
  table: 'zv_meetings' | 'zv_sign_requests',
  columns: readonly string[],
  query: Query,
  read: (row: Record<string, string>) => SearchHit,
): SearchHit[] {
  const { condition, args } = mayHave(columns, query)
  const titled = mayHave(['title'], query)
  const found = sql<string[], Record<string, string>>(
    `SELECT id, ${columns.join(', ')} FROM ${table} WHERE org_id = ? AND ${condition}
     ORDER BY instr(' ' || lower(title) || ' ', ?) > 0 DESC, (${titled.condition}) DESC, updated_at DESC`,
  )
  const hits: SearchHit[] = []
  for (const row of found.iterate(getActiveOrgId(), ...args, ` ${query.folded} `, ...titled.args)) {
    const hit = read(row)
    if (hit.score) hits.push(hit)
    if (hits.length >= PER_CATEGORY) break
  }
  return hits
}
/** What was said, what was made of it, and what the user wrote down meanwhile. */
const meetings: Category = (query) =>
  longTexts('zv_meetings', ['title', 'summary', 'transcript', 'record_json'], query, (meeting) => {
    const { id = '', title = '', summary = '', transcript = '' } = meeting
    const notes = parseBrief(meeting.record_json)?.spans.map(({ text }) => text) ?? []
    const body = [summary, notes.join('\n'), transcript].find((text) => text && scoreMatch(title, text, query.folded)) ?? ''
    const score = scoreMatch(title, body, query.folded)
    return { type: 'meeting', id, title: title || 'Untitled meeting', snippet: makeSnippet(body || title, query.text), score }
  })
const agreements: Category = (query) =>
  longTexts('zv_sign_requests', ['title', 'body'], query, ({ id = '', title = '', body = '' }) => {
    const score = scoreMatch(title, body, query.folded)
    return { type: 'sign', id, title: title || 'Untitled agreement', snippet: makeSnippet(body || title, query.text), score }
  })

// ── by meaning ───────────────────────────────────────────────────────────────
const MEANING_MS = 250

/** Whoever types on does not wait for a model: words decide alone then. */
async function inTime<T>(found: Promise<T[]>): Promise<T[]> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<T[]>((give) => {
    timer = setTimeout(give, MEANING_MS, [])
  })
  return Promise.race([found, late]).finally(() => clearTimeout(timer))
}
const documentsByMeaning: Category = async ({ text, folded }) => {
  if (!meanings().isActive('chunk:document')) return []
  const found = await inTime(passageSearchDocuments(text, PER_CATEGORY))
  return found.map(({ docId, title, docType, snippet, text: said }, rank) => {
    const score = semanticHitScore(scoreMatch(title, said, folded), rank, true)
    return { type: 'document', id: docId, title, snippet, score, docType }
  })
}
const knowledgeByMeaning: Category = async ({ text, folded }) => {
  if (!meanings().isActive('knowledge')) return []
  const found = await inTime(semanticSearchKnowledge(text, PER_CATEGORY, listOwnKnowledge()))
  return found.map(({ id, title, body, tags }, rank) => {
    const score = semanticHitScore(scoreMatch(title, `${body} ${tags.join(' ')}`, folded), rank, true)
    return { type: 'knowledge', id, title, snippet: makeSnippet(body || tags.join(' ') || title, text), score }
  })
}

export interface MailSearchItem {
  uid: number
  fromName: string
  fromAddress: string
  subject: string
  snippet: string
}
let inbox: { orgId: string; items: readonly MailSearchItem[] } = { orgId: '', items: [] }

/** The first page of the inbox as it was last listed, so that no search waits for a mail server. Each organisation has its own mailbox. */
export function setMailSearchCache(items: readonly MailSearchItem[], orgId = getActiveOrgId()): void {
  const known = items.map(({ uid, fromName, fromAddress, subject, snippet }) => ({ uid, fromName, fromAddress, subject, snippet }))
  inbox = { orgId, items: known }
}
const mail: Category = ({ folded }) =>
  (inbox.orgId === getActiveOrgId() ? inbox.items : []).flatMap(({ uid, fromName, fromAddress, subject, snippet }) => {
    const score = scoreMatch(subject, `${fromName} ${fromAddress} ${snippet}`, folded)
    const sender = fromName || fromAddress
    const about = snippet ? `${sender} — ${cutText(snippet, 80)}` : sender
    return score ? [{ type: 'mail', id: String(uid), title: subject || '(no subject)', snippet: about, score }] : []
  })

export const CATEGORIES: Readonly<Record<string, Category>> = {
  desks,
  thoughts,
  widgets,
  contacts,
  documents,
  tableRows,
  rowsInFiles,
  files,
  knowledge,
  events,
  meetings,
  agreements,
  mail,
  documentsByMeaning,
  knowledgeByMeaning,
}
