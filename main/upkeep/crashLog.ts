// Errors of core, helpers and page as rows of `crash_events`, the newest 200.
import { randomUUID } from 'node:crypto'
import type { CrashEvent, PageCrash } from '../../bridge/families/crash.ts'
import { databaseIsOpen, getDb } from '../db/database.ts'
import { platform } from '../platform/contract.ts'

export const CAP = 200
const WAITING_MOST = 20

export interface CrashReport extends PageCrash {
  source: 'main' | 'renderer'
}

const text = (value: unknown): string | null => (typeof value === 'string' && value ? value : null)
export const clip = (value: string | null | undefined, max: number): string | null => (value == null ? null : value.slice(0, max))

export function appVersion(): string {
  try {
    return platform().host.version
  } catch {
    return ''
  }
}

function toCrashEvent(report: CrashReport): CrashEvent {
  return {
    id: randomUUID(),
    ts: Date.now(),
    source: report.source,
    kind: clip(text(report.kind) ?? 'error', 60) ?? 'error',
    message: clip(text(report.message) ?? '(no message)', 2000) ?? '(no message)',
    stack: clip(text(report.stack), 16_000),
    componentStack: clip(text(report.componentStack), 8000),
    appVersion: appVersion(),
    context: clip(text(report.context), 500),
  }
}

// Recording before the database is open would create it in the wrong folder.
let waiting: CrashEvent[] = []
let last = { key: '', at: 0 }

/** Never throws: what goes wrong here is only logged, or a broken database would make a loop. */
export function recordCrash(report: CrashReport): CrashEvent | null {
  try {
    const event = toCrashEvent(report)
    const key = [event.source, event.kind, event.message].join('\n')
    if (key === last.key && event.ts - last.at < 1000) return null
    last = { key, at: event.ts }
    if (databaseIsOpen()) store([event])
    else if (waiting.length < WAITING_MOST) waiting.push(event)
    return event
  } catch (error) {
    console.error('[crash] could not record:', error)
    return null
  }
}

export function storeWaitingCrashes(): void {
  const events = waiting
  waiting = []
  try {
    if (events.length) store(events)
  } catch (error) {
    console.error('[crash] could not record:', error)
  }
}

function store(events: readonly CrashEvent[]): void {
  const db = getDb()
  db.transaction(() => {
    const insert = db.prepare(
      `INSERT INTO crash_events (id, ts, source, kind, message, stack, component_stack, app_version, context)
       VALUES (@id, @ts, @source, @kind, @message, @stack, @componentStack, @appVersion, @context)`,
    )
    for (const event of events) insert.run(event)
    db.prepare('DELETE FROM crash_events WHERE rowid NOT IN (SELECT rowid FROM crash_events ORDER BY ts DESC, rowid DESC LIMIT ?)').run(CAP)
  })()
}

function rowToCrashEvent(row: Record<string, unknown>): CrashEvent {
  const { component_stack, app_version, forwarded, ...rest } = row
  return { ...(rest as unknown as CrashEvent), componentStack: text(component_stack), appVersion: text(app_version) ?? '' }
}

function list(where: string, order: 'ASC' | 'DESC', limit: unknown): CrashEvent[] {
  const most = Math.min(CAP, Math.max(1, Math.floor(Number(limit ?? 50)) || 50))
  try {
    const rows = getDb()
      .prepare(
        `SELECT id, ts, source, kind, message, stack, component_stack, app_version, context
         FROM crash_events ${where} ORDER BY ts ${order}, rowid ${order} LIMIT ?`,
      )
      .all(most)
    return (rows as Record<string, unknown>[]).map(rowToCrashEvent)
  } catch {
    return []
  }
}
export const listCrashes = (limit?: unknown): CrashEvent[] => list('', 'DESC', limit)
export const listUnforwarded = (limit?: unknown): CrashEvent[] => list('WHERE forwarded = 0', 'ASC', limit)

export function markForwarded(given: unknown): void {
  const ids = Array.isArray(given) ? given.filter((id) => typeof id === 'string') : []
  if (!ids.length) return
  try {
    const db = getDb()
    const mark = db.prepare('UPDATE crash_events SET forwarded = 1 WHERE id = ?')
    db.transaction(() => ids.forEach((id) => void mark.run(id)))()
  } catch (error) {
    console.error('[crash] could not mark as sent:', error)
  }
}

let installed = false
/** From now on an uncaught error is recorded and logged, and the process carries on. */
export function installMainCrashHandlers(): void {
  if (installed) return
  installed = true
  const take = (kind: string) => (error: unknown) => {
    const { message, stack } = error instanceof Error ? error : { message: String(error), stack: null }
    recordCrash({ source: 'main', kind, message, stack })
    console.error(`[crash] ${kind}:`, error)
  }
  process.on('uncaughtException', take('uncaughtException'))
  process.on('unhandledRejection', take('unhandledRejection'))
}
