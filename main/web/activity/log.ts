// A record of the user's habits for suggestions, kept on this computer and only while the user wants it.
import type { ActivityLog } from '../../../bridge/families/activity.ts'
import { isObject } from '../../../shared/records/common.ts'
import { readJsonFile, userDataPath, writeFileWhole } from '../../db/userData.ts'

const FILE = 'activity-log.json'
const LOG_CAP = 5000
const KEPT = 3000
const LONGEST = 300

export function readActivityLog(): ActivityLog {
  const stored = readJsonFile(FILE)
  const list = (name: string) => (isObject(stored) && Array.isArray(stored[name]) ? stored[name].filter(isObject) : [])
  return {
    enabled: isObject(stored) && Boolean(stored.enabled),
    switches: list('switches') as unknown as ActivityLog['switches'],
    presses: list('presses') as unknown as ActivityLog['presses'],
  }
}

/** Cut well below the limit, so that not every line from then on cuts again. */
const capped = <T>(list: T[]): T[] => (list.length > LOG_CAP ? list.slice(-KEPT) : list)

export function writeActivityLog({ enabled, switches, presses }: ActivityLog): void {
  writeFileWhole(userDataPath(FILE), JSON.stringify({ enabled, switches: capped(switches), presses: capped(presses) }))
}

export function noteSwitch(app: string): void {
  const log = readActivityLog()
  if (log.enabled) writeActivityLog({ ...log, switches: [...log.switches, { app, ts: Date.now() }] })
}

export function notePress(press: Record<string, unknown>): void {
  const log = readActivityLog()
  if (!log.enabled) return
  const text = (value: unknown) => (typeof value === 'string' ? value.slice(0, LONGEST) : '')
  writeActivityLog({ ...log, presses: [...log.presses, { label: text(press.label), kind: text(press.kind), ts: Date.now() }] })
}

export function wipeActivityLog(): void {
  writeActivityLog({ enabled: readActivityLog().enabled, switches: [], presses: [] })
}
