// What of the workspace is short enough to be compared whole: desks, tables, meetings, decisions and the calendar around today.
import { readableCellValue } from '../../../shared/cellValues.ts'
import { parseBrief } from '../../../shared/meetings/records.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Table } from '../../../shared/records/table.ts'
import { weekdayText } from '../../../shared/workItems/localTime.ts'
import { getDb, onDatabaseClose } from '../../db/database.ts'
import { listDecisions } from '../../db/decisions.ts'
import { listNodes } from '../../db/nodes.ts'
import { withNames } from '../../db/references.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { DESK_OF_TABLE } from '../../db/shown.ts'
import { sql, sqlLists, sqlValue } from '../../db/statements.ts'
import { getTable, listTables } from '../../db/tables.ts'
import { mergeScopedPools, queryTerms, type RetrievalSource, rankSources, type SourceRecord } from '../ranking/index.ts'
import { readTables, rowsAbout } from '../search/rows.ts'
import { type Appointment, listAppointments } from './appointments.ts'

export interface CorpusEntry {
  cand: SourceRecord
  /** The desk it belongs to; null for what belongs to none. */
  taskId: string | null
}

const TABLE_ROWS = 40
const TRANSCRIPT_CHARS = 4000
const CALENDAR_WINDOW_MS = 42 * 24 * 60 * 60 * 1000
const EXTRAS_TABLES = [
  'nodes',
  'zv_tables',
  'zv_rows',
  'zv_meetings',
  'time_blocks',
  'external_events',
  'external_calendars',
  'decisions',
] as const

const joined = (...parts: (string | null | undefined)[]): string => parts.filter((part) => part?.trim()).join('\n')

const cellText = (value: unknown): string =>
  Array.isArray(value) ? value.map(cellText).join(' ') : isObject(value) ? JSON.stringify(value) : String(value ?? '')

export function tableToText({ title, schema }: Pick<Table, 'title' | 'schema'>, rows: readonly Record<string, unknown>[]): string {
  const { columns } = schema
  const labels = columns.map(({ label }) => label).filter(Boolean)
  const lines = rows
    .slice(0, TABLE_ROWS)
    .map((cells) => columns.map((column) => cellText(readableCellValue(column, cells[column.id]))).join(' | '))
  return [title, labels.join(' | '), ...lines].join('\n').trim()
}

function tables(): CorpusEntry[] {
  const first = sqlValue<[string], string>(
    `SELECT cells_json FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL ORDER BY sort_order, created_at LIMIT ${TABLE_ROWS}`,
  )
  return listTables().map((table) => {
    const rows = first.all(table.id).map((cells) => parseJson(cells))
    const text = tableToText(table, rows.filter(isObject).map(withNames(table.schema.columns)))
    return { cand: { docId: table.id, title: table.title || 'Untitled table', docType: 'table', text }, taskId: null }
  })
}

interface MeetingRow {
  id: string
  title: string
  summary: string
  transcript: string
  actions: string
  record: string | null
  createdAt: number
}
function meetings(): CorpusEntry[] {
  const rows = sql<[string], MeetingRow>(
    `SELECT id, title, summary, substr(transcript, 1, ${TRANSCRIPT_CHARS}) AS transcript, action_items_json AS actions, record_json AS record,
     created_at AS createdAt FROM zv_meetings WHERE org_id = ? ORDER BY created_at DESC`,
  ).all(getActiveOrgId())
  return rows.map(({ id, title, summary, transcript, actions, record, createdAt }) => {
    const notes = parseBrief(record)?.spans.map((span) => span.text) ?? []
    const items = parseJson(actions)
    const tasks = Array.isArray(items) ? items.map((item) => (isObject(item) ? cellText(item.text ?? item.title) : cellText(item))) : []
    const text = joined(title, weekdayText(new Date(createdAt)), summary, ...notes, ...tasks, transcript)
    return { cand: { docId: id, title: title || 'Untitled meeting', docType: 'meeting', text }, taskId: null }
  })
}

const decisions = (): CorpusEntry[] =>
  listDecisions().map(({ id, title, decisionStatement, description }) => ({
    cand: { docId: id, title: title || 'Decision', docType: 'decision', text: joined(title, decisionStatement, description) },
    taskId: null,
  }))

/** Of what comes again and again, so many times are told. */
const MOST_TIMES = 12

/** A series takes one place, with its next times: alike in all but the day, its parts would push out everything else. */
function calendar(now: number): CorpusEntry[] {
  const series = new Map<string, Appointment[]>()
  for (const one of listAppointments(now - CALENDAR_WINDOW_MS, now + CALENDAR_WINDOW_MS)) {
    const key = JSON.stringify([one.title, one.taskId, one.about])
    const times = series.get(key)
    if (times) times.push(one)
    else series.set(key, [one])
  }
  return [...series.values()].flatMap((times) => {
    const past = times.filter(({ startMs }) => startMs < now)
    const ahead = times.slice(past.length, past.length + MOST_TIMES)
    const told = [...past.slice(Math.max(0, past.length + ahead.length - MOST_TIMES)), ...ahead]
    const next = ahead[0] ?? past.at(-1)
    if (!next) return []
    const { id, title, taskId, about } = next
    const text = joined(title, ...told.map(({ when }) => when), about.join(' '))
    return { cand: { docId: id, title: title || 'Time block', docType: 'calendar', text }, taskId }
  })
}

export function buildCorpus(now = Date.now()): CorpusEntry[] {
  const nodes = listNodes()
  const here = new Set(nodes.map(({ id }) => id))
  const desks = nodes
    .filter(({ kind }) => kind === 'task')
    .map(({ id, title, description }) => ({
      cand: { docId: id, title: title || 'Untitled task', docType: 'task', text: `${title}\n${description}`.trim() },
      taskId: id,
    }))
  const others = { tables, meetings, decisions, calendar: () => calendar(now) }
  const found = Object.entries(others).flatMap(([name, read]) => {
    try {
      return read()
    } catch (error) {
      console.error(`[knowledge] ${name} could not be read:`, error)
      return []
    }
  })
  const isHere = ({ taskId }: CorpusEntry) => !taskId || here.has(taskId)
  return [...desks, ...found.filter(isHere)].filter(({ cand }) => cand.text)
}

/** Tables with the desk they stand on now, which changes without them. One that is in Files alone is found as a file. */
function onTheirDesks(entries: readonly CorpusEntry[]): CorpusEntry[] {
  const desks = new Map(
    sqlLists<[string], [tableId: string, deskId: string]>(
      `SELECT t.id, n.id FROM zv_tables t JOIN nodes n ON n.id = ${DESK_OF_TABLE} AND n.trashed_at IS NULL AND n.org_id = t.org_id
       WHERE t.org_id = ? AND t.trashed_at IS NULL`,
    ).all(getActiveOrgId()),
  )
  return entries.flatMap((entry) => {
    if (entry.cand.docType !== 'table') return entry
    const taskId = desks.get(entry.cand.docId)
    return taskId ? { ...entry, taskId } : []
  })
}

/** Changes with every change of these tables; null when none can be read. */
export function signatureOver(orgId: string, tables: readonly string[]): string | null {
  const counts = tables.map((table) => {
    try {
      const columns = new Set(getDb().prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table))
      const trashed = columns.has('trashed_at') ? 'count(trashed_at)' : '0'
      const row = sql<[], { mark: string }>(
        `SELECT count(*) || ':' || ${trashed} || ':' || coalesce(max(updated_at), 0) AS mark FROM ${table}`,
      ).get()
      return `${table}:${row?.mark}`
    } catch {
      return null
    }
  })
  return counts.some((count) => count !== null) ? [orgId, ...counts.map((count, at) => count ?? `${tables[at]}:-`)].join('|') : null
}

let kept: { signature: string; entries: CorpusEntry[] } | null = null
onDatabaseClose(() => {
  kept = null
})
function corpus(): CorpusEntry[] {
  const signature = signatureOver(getActiveOrgId(), EXTRAS_TABLES)
  // The calendar's window moves with the days.
  const key = signature && `${signature}|${new Date().toDateString()}`
  if (key && kept?.signature === key) return kept.entries
  const entries = buildCorpus()
  kept = key ? { signature: key, entries } : null
  return entries
}

export const readLongTables = (): Promise<void> =>
  readTables(
    sqlValue<[string, number], string>(
      `SELECT t.id FROM zv_tables t JOIN zv_rows r ON r.table_id = t.id WHERE t.org_id = ? AND t.trashed_at IS NULL
       GROUP BY t.id HAVING count(*) > ?`,
    ).all(getActiveOrgId(), TABLE_ROWS),
  )

/** A long table answers with the rows that the question is about, wherever they stand. */
function withRowsAbout(query: string, entries: readonly CorpusEntry[]): readonly CorpusEntry[] {
  const terms = queryTerms(query)
  if (!terms.length) return entries
  return entries.map((entry) => {
    const { cand } = entry
    const isLong = cand.docType === 'table' && cand.text.split('\n').length > TABLE_ROWS
    const rows = isLong ? rowsAbout(cand.docId, terms, TABLE_ROWS) : []
    const table = rows.length ? getTable(cand.docId) : null
    if (!table) return entry
    const found = tableToText({ ...table, title: '' }, rows.map(({ cells }) => cells).map(withNames(table.schema.columns)))
    return { ...entry, cand: { ...cand, text: `${cand.text}\n${found}` } }
  })
}

export function collectExtraSources(query: string, limit = 6, scopeNodeIds?: readonly string[]): RetrievalSource[] {
  const entries = withRowsAbout(query, onTheirDesks(corpus()))
  const isInScope = ({ taskId }: CorpusEntry) => !scopeNodeIds || taskId === null || scopeNodeIds.includes(taskId)
  const rank = (wanted: boolean) =>
    rankSources(
      query,
      entries.filter((entry) => isInScope(entry) === wanted).map(({ cand }) => cand),
      limit,
    )
  return mergeScopedPools(rank(true), rank(false), limit)
}
