// The stored applications that the user built.
import { type App, type AppComponent, type AppDraft, readComponents } from '../../../shared/automation/apps.ts'
import { newId } from '../../../shared/newId.ts'
import { parseJson } from '../../../shared/records/common.ts'
import { notify } from '../../db/notices.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { sql } from '../../db/statements.ts'

type AppRow = Omit<App, 'components'> & { components: string }

const selectApps = (rest: string, ...args: unknown[]): App[] =>
  sql<unknown[], AppRow>(
    `SELECT id, name, icon, components_json AS components, created_at AS createdAt, updated_at AS updatedAt FROM zv_apps WHERE ${rest}`,
  )
    .all(...args)
    .map((row) => ({ ...row, components: readComponents(parseJson(row.components)) }))

export const listApps = (): App[] => selectApps('org_id = ? ORDER BY updated_at DESC, rowid DESC', getActiveOrgId())
export const getApp = (id: string): App | null => selectApps('id = ?', id)[0] ?? null

const stored = (components: AppComponent[] | undefined) => (components ? JSON.stringify(readComponents(components)) : null)

export function createApp({ name, icon, components }: AppDraft): App {
  const id = newId()
  const now = Date.now()
  sql(
    `INSERT INTO zv_apps (id, name, icon, components_json, created_at, updated_at, org_id)
     VALUES (@id, @name, @icon, @components, @now, @now, @org)`,
  ).run({
    id,
    name: name ?? 'Untitled app',
    icon: icon ?? 'widgets',
    components: stored(components) ?? '[]',
    now,
    org: getActiveOrgId(),
  })
  notify('automationChanged', 'apps')
  return getApp(id) as App
}

export function updateApp(id: string, { name, icon, components }: AppDraft): App | null {
  sql(
    `UPDATE zv_apps SET name = coalesce(?, name), icon = coalesce(?, icon), components_json = coalesce(?, components_json), updated_at = ?
     WHERE id = ?`,
  ).run(name ?? null, icon ?? null, stored(components), Date.now(), id)
  notify('automationChanged', 'apps')
  return getApp(id)
}

export function deleteApp(id: string): boolean {
  const isGone = sql('DELETE FROM zv_apps WHERE id = ?').run(id).changes > 0
  if (isGone) notify('automationChanged', 'apps')
  return isGone
}
