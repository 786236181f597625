// Errors of core, helpers and page. It is loaded before anything else, so the database is given to it later.
import { randomUUID } from 'node:crypto'
import type { CrashEvent, PageCrash } from '../../bridge/families/crash.ts'
import { platform } from '../platform/contract.ts'

const WAITING_MOST = 20

export interface CrashReport extends PageCrash {
  source: 'main' | 'renderer'
}

/** Keys of services, signed tokens, and what follows a name that says so. Errors repeat what was sent, and reports may leave this computer. */
const SECRET =
  /\b(?:sk|rk|pk|gh[a-z]|xox[a-z])[-_][\w-]{12,}|\bAIza[\w-]{20,}|\beyJ[\w-]{8,}\.[\w-]+\.[\w-]*|(?<=\b(?:Bearer|Basic) )[\w.~+/=-]{8,}|(?<=(?:token|password|secret|key)=)[^\s&"'#]+|(?<="(?:\w*(?:token|password|secret)|\w*key)"\s*:\s*")[^"]+/gi

const text = (value: unknown): string | null => (typeof value === 'string' && value ? value.replace(SECRET, '…') : null)
const clip = (value: string | null | undefined, max: number): string | null => (value == null ? null : value.slice(0, max))

function appVersion(): string {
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

type Keep = (events: readonly CrashEvent[]) => boolean
let keep: Keep = () => false
let waiting: CrashEvent[] = []
let last = { key: '', at: 0 }

/** Never throws: what goes wrong here is only logged, or a broken database would make a loop. */
export function recordCrash(report: CrashReport): CrashEvent | null {
  try {
    const event = toCrashEvent(report)
    const key = [event.source, event.kind, event.message].join('\n')
    if (key === last.key && event.ts - last.at < 1000) return null
    last = { key, at: event.ts }
    if (!keep([event]) && waiting.length < WAITING_MOST) waiting.push(event)
    return event
  } catch (error) {
    console.error('[crash] could not record:', error)
    return null
  }
}

/** `take` stores errors, those of before too; it answers false while the database is closed. */
export function keepCrashes(take: Keep): void {
  keep = take
  const events = waiting
  waiting = []
  try {
    if (events.length) keep(events)
  } catch (error) {
    console.error('[crash] could not record:', error)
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
  // A terminal that was closed refuses what is written to it. As an uncaught error that would be written there again, without end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
  process.on('uncaughtException', take('uncaughtException'))
  process.on('unhandledRejection', take('unhandledRejection'))
}
