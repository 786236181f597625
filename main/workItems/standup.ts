// What got done since the last look, and what to pick up next. The caller keeps the cursor; nothing is stored here.
import type { StandupRequest, StandupResult } from '../../bridge/families/ai.ts'
import { DAY_MS, resolveDueInfo } from '../../shared/workItems/due.ts'
import { isLiveWorkItem } from '../../shared/workItems/items.ts'
import { ACTIVE_WORK_ITEM_STATES } from '../../shared/workItems/states.ts'
import {
  type BriefBlock,
  type BriefDesk,
  type BriefDocument,
  buildBriefContext,
  cleanBriefTitle,
  documentFallbackTitle,
  formatDay,
} from '../ai/features/briefContext.ts'
import { generateStandupNarrative } from '../ai/features/standupNarrative.ts'
import { listBlocksInRange } from '../calendar/blocks.ts'
import { listDocuments } from '../db/documents.ts'
import { listNodes } from '../db/nodes.ts'
import { localActor } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { getWorkItem, listWorkItems } from './reads.ts'
import { EFFECTIVE_STATE, listed } from './scope.ts'

export type StandupScope = { kind: 'personal'; actor: string } | { kind: 'team'; organisationId: string }

interface CompletedEvent {
  eventId: string
  objectId: string | null
  deskId: string | null
  eventType: string
  summary: string | null
  at: string
  rowid: number
}
export interface WorkCompletedDigest {
  scope: StandupScope
  fromCursor: number
  toCursor: number
  completed: CompletedEvent[]
  createdCount: number
  updatedCount: number
  deletedCount: number
  summaryLine: string
}

/** They say how a thing is seen, not what was done. */
const LOW_VALUE_EVENT_TYPES = new Set(['ContextHealthChanged', 'MaterialityScored', 'PresenceChanged'])
const KINDS = ['created', 'completed', 'deleted', 'updated'] as const
const kindOf = (eventType: string) => KINDS.find((kind) => eventType.toLowerCase().includes(kind))

export function buildSummaryLine(done: number, created: number, updated: number, deleted: number): string {
  if (!done && !created && !updated && !deleted) return 'Nothing new since the last digest.'
  const others = Object.entries({ created, updated, removed: deleted }).map(([word, count]) => (count ? `, ${count} ${word}` : ''))
  return `${done} ${done === 1 ? 'task' : 'tasks'} completed${others.join('')}`
}

/** Somebody took it back, or there is more to do after all. */
const OPEN_AGAIN = `(SELECT 1 FROM nodes WHERE nodes.id = events.object_id AND ${EFFECTIVE_STATE} IN (${listed(ACTIVE_WORK_ITEM_STATES)}))`

export function generateWorkCompleted(sinceCursor: number, scope: StandupScope, limit: number): WorkCompletedDigest {
  const [column, whose] = scope.kind === 'team' ? ['organisation_id', scope.organisationId] : ['actor', scope.actor]
  // A workspace of years holds a great many events but few types of them, so the table does the counting.
  const types = sql<[number, string], { type: string; count: number; last: number }>(
    `SELECT event_type AS type, count(*) AS count, max(seq) AS last FROM events WHERE seq > ? AND ${column} = ? GROUP BY event_type`,
  ).all(sinceCursor, whose)
  const counts = { created: 0, completed: 0, deleted: 0, updated: 0 }
  const completedTypes: string[] = []
  for (const { type, count } of types) {
    const kind = LOW_VALUE_EVENT_TYPES.has(type) ? undefined : kindOf(type)
    if (kind) counts[kind] += count
    if (kind === 'completed') completedTypes.push(type)
  }
  const completed = completedTypes.length
    ? sql<[number, string, string, number], CompletedEvent & { total: number }>(
        `SELECT id AS eventId, object_id AS objectId, desk_id AS deskId, event_type AS eventType, change_summary AS summary, recorded_at AS at,
           max(seq) AS rowid, count(*) OVER () AS total FROM events
         WHERE seq > ? AND ${column} = ? AND event_type IN (SELECT value FROM json_each(?)) AND NOT EXISTS ${OPEN_AGAIN}
         GROUP BY coalesce(object_id, id) ORDER BY max(seq) DESC LIMIT ?`,
      ).all(sinceCursor, whose, JSON.stringify(completedTypes), limit)
    : []
  counts.completed = completed[0]?.total ?? 0
  return {
    scope,
    fromCursor: sinceCursor,
    toCursor: Math.max(sinceCursor, ...types.map(({ last }) => last)),
    completed,
    createdCount: counts.created,
    updatedCount: counts.updated,
    deletedCount: counts.deleted,
    summaryLine: buildSummaryLine(counts.completed, counts.created, counts.updated, counts.deleted),
  }
}

const byWeight = (a: BriefDesk, b: BriefDesk) =>
  b.importance - a.importance ||
  a.priority - b.priority ||
  Number(a.dueDate === null) - Number(b.dueDate === null) ||
  (a.dueDate ?? 0) - (b.dueDate ?? 0)

interface Composition {
  workCompleted: WorkCompletedDigest
  completedTitles: readonly string[]
  tasks: readonly BriefDesk[]
  blocks: readonly BriefBlock[]
  docs: readonly BriefDocument[]
  nowMs: number
  subject: string
}

export function composeStandup({ workCompleted, completedTitles, tasks, blocks, docs, nowMs, subject }: Composition) {
  const isSelf = subject === 'you'
  const done = workCompleted.completed.length
  const hasContent = done > 0 || tasks.length > 0 || blocks.length > 0 || docs.length > 0
  const back = ['LOOK BACK — what actually got done (do not add anything not listed here):', workCompleted.summaryLine]
  if (completedTitles.length) back.push(`Completed: ${completedTitles.slice(0, 8).join('; ')}`)
  const forward = ['LOOK FORWARD — the current state to pick up from:', buildBriefContext(tasks, blocks, docs, nowMs)]
  const quiet = `${isSelf ? "You're" : "They're"} all caught up — nothing completed since last time and nothing due. A good moment to pick the one thing that would move the needle.`
  return {
    hasContent,
    narrative: hasContent ? `${lookBack(workCompleted, completedTitles, subject)} ${lookForward(tasks)}` : quiet,
    promptContext: `${back.join('\n')}\n\n${forward.join('\n')}`,
  }
}

function lookBack({ completed, createdCount, updatedCount }: WorkCompletedDigest, titles: readonly string[], subject: string): string {
  const count = completed.length
  if (!count) return `Nothing has been marked done since ${subject === 'you' ? 'you' : 'they'} were last here.`
  const also = [createdCount && `${createdCount} created`, updatedCount && `${updatedCount} updated`].filter(Boolean).join(', ')
  const named = titles.length ? `: ${titles.slice(0, 3).join(', ')}` : ''
  return `Since last time, ${subject} completed ${count} ${count === 1 ? 'task' : 'tasks'}${also && ` (also ${also})`}${named}.`
}

function lookForward(tasks: readonly BriefDesk[]): string {
  const next = tasks
    .filter(({ status }) => status !== 'done')
    .sort(byWeight)
    .slice(0, 3)
    .map(({ title, dueDate }) => (dueDate === null ? title : `${title} (due ${formatDay(dueDate)})`))
  if (!next.length) return 'Nothing is due or in progress right now.'
  return `Worth picking up next${next.length > 1 ? ', in order' : ''}: ${next.join(', ')}.`
}

const MOST_IMPORTANT = 5
/** What Focus calls due today or past due, or what was begun there: it comes before the desks. */
const dueInFocus = (now: number): BriefDesk[] =>
  listWorkItems().flatMap((item) => {
    const due = resolveDueInfo(item.dueAt, now)
    const isBegun = item.workItemState === 'in_progress'
    if (!isLiveWorkItem(item, now) || !(isBegun || (due && (due.overdue || due.days <= 0)))) return []
    const title = cleanBriefTitle(item.title, 'Untitled task')
    return {
      id: item.id,
      title,
      status: isBegun ? 'in_progress' : 'open',
      priority: 1,
      importance: MOST_IMPORTANT,
      dueDate: due?.ms ?? null,
    }
  })

export async function runStandup(request: StandupRequest, nowMs = Date.now()): Promise<StandupResult> {
  const { sinceCursor, scope: wanted, organisationId } = request
  const isTeam = wanted === 'team' && Boolean(organisationId)
  const scope: StandupScope = isTeam && organisationId ? { kind: 'team', organisationId } : { kind: 'personal', actor: localActor() }
  const subject = isTeam ? 'the team' : 'you'
  const workCompleted = generateWorkCompleted(Number.isFinite(sinceCursor) ? sinceCursor : -1, scope, 20)

  const nodes = listNodes()
  const documents = listDocuments()
  const known = new Map<string, { title: string; kind: 'node' | 'document' }>()
  for (const { id, title, docType } of documents)
    known.set(id, { title: cleanBriefTitle(title, documentFallbackTitle(docType)), kind: 'document' })
  for (const { id, title, kind } of nodes)
    known.set(id, { title: cleanBriefTitle(title, kind === 'folder' ? 'Untitled room' : 'Untitled desk'), kind: 'node' })
  const completed = workCompleted.completed.map(({ objectId, at }) => {
    const object = objectId === null ? undefined : known.get(objectId)
    if (object || objectId === null) return { objectId, title: object?.title ?? null, at, kind: object?.kind ?? null }
    const item = getWorkItem(objectId)
    return { objectId, title: item && cleanBriefTitle(item.title, 'Untitled task'), at, kind: item ? ('node' as const) : null }
  })

  const desks = nodes
    .filter(({ kind, status, archived }) => kind === 'task' && !archived && (status === 'open' || status === 'in_progress'))
    .map(({ id, status, priority, importance, dueDate }) => {
      return { id, title: known.get(id)?.title ?? '', status, priority, importance, dueDate }
    })
  const tasks = [...(isTeam ? [] : dueInFocus(nowMs).filter(({ id }) => !known.has(id))), ...desks]
  const blocks = listBlocksInRange(nowMs, nowMs + 7 * DAY_MS).map(({ title, taskId, startMs, durationMin }) => {
    const own = title || (taskId && (known.get(taskId) ?? getWorkItem(taskId))?.title) || ''
    return { title: cleanBriefTitle(own, 'Time block'), startMs, durationMin }
  })
  const docs = documents.slice(0, 8).map(({ id, docType }) => ({ title: known.get(id)?.title ?? '', docType }))

  const completedTitles = completed.flatMap(({ title }) => title ?? [])
  const { hasContent, narrative, promptContext } = composeStandup({ workCompleted, completedTitles, tasks, blocks, docs, nowMs, subject })
  const written = await generateStandupNarrative({ promptContext, fallbackNarrative: narrative, subject })
  const { createdCount: created, updatedCount: updated, deletedCount: deleted, fromCursor, toCursor } = workCompleted
  return {
    ...written,
    hasContent,
    completed,
    nextUp: [...tasks]
      .sort(byWeight)
      .slice(0, 5)
      .map(({ id, title }) => ({ id, title, kind: 'node' })),
    counts: { completed: completed.length, created, updated, deleted },
    fromCursor,
    toCursor,
  }
}
