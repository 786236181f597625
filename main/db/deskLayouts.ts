// How a desk was arranged on each kind of device, kept per user.
import type { DeskLayout } from '../../shared/records/desk.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'

/** The user under whom layouts are kept while nobody is signed in. */
export const VISITOR_LAYOUT_USER = 'local'

/**
 * Fails when the stored layout cannot be read; the desk then opens without one. An account that has none yet takes over what was
 * arranged before anybody signed in.
 */
export function loadDeskLayout(userId: string, deskId: string, deviceClass: string): DeskLayout | null {
  const text = sqlValue<[string, string, string, string], string>(
    `SELECT layout_json FROM desk_layouts WHERE user_id IN (?, '${VISITOR_LAYOUT_USER}') AND desk_id = ? AND device_class = ?
     ORDER BY user_id = ? DESC LIMIT 1`,
  ).get(userId, deskId, deviceClass, userId)
  return text === undefined ? null : { ...JSON.parse(text), userId }
}

function write(layout: DeskLayout, at: string): void {
  sql(
    `INSERT INTO desk_layouts (user_id, desk_id, device_class, layout_json, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (user_id, desk_id, device_class) DO UPDATE SET layout_json = excluded.layout_json, updated_at = excluded.updated_at`,
  ).run(layout.userId, layout.deskId, layout.deviceClass, JSON.stringify(layout), at)
}

/** Who must write although the stored layout cannot be read starts afresh. */
function stored(userId: string, deskId: string, deviceClass: string): DeskLayout | null {
  try {
    return loadDeskLayout(userId, deskId, deviceClass)
  } catch {
    return null
  }
}

/** A layout that says nothing of the tiled arrangement keeps the stored one. */
export function saveDeskLayout(layout: DeskLayout, at = new Date().toISOString()): void {
  inTransaction(() => {
    const before = layout.workcentre === undefined ? stored(layout.userId, layout.deskId, layout.deviceClass) : null
    write(before?.workcentre ? { ...layout, workcentre: before.workcentre } : layout, at)
  })
}

export function saveWorkcentre(
  userId: string,
  deskId: string,
  deviceClass: string,
  workcentre: unknown,
  at = new Date().toISOString(),
): void {
  const blank = { userId, deskId, deviceClass, objects: [], scroll: { x: 0, y: 0 }, selectedObjectIds: [], zoom: 1 }
  inTransaction(() => write({ ...(stored(userId, deskId, deviceClass) ?? blank), workcentre }, at))
}
