// The connected applications. The personal scope sees those of all organisations, an organisation only its own.
import { newId } from '../../shared/newId.ts'
import { PERSONAL_ORG_ID } from '../../shared/records/common.ts'
import type { ConnectedApp, ConnectedAppDraft, ConnectedAppPatch } from '../../shared/records/connectedApp.ts'
import { getActiveOrgId } from './session.ts'
import { inTransaction, sql, updateColumns } from './statements.ts'

type Flags = 'pinned' | 'notifications' | 'autofillEnabled'
type Row = Omit<ConnectedApp, Flags | 'kind'> & Record<Flags, number | null> & { kind: string | null }

const rowToConnectedApp = (row: Row): ConnectedApp => ({
  ...row,
  orgId: row.orgId ?? PERSONAL_ORG_ID,
  kind: row.kind === 'local' ? 'local' : 'web',
  pinned: row.pinned === 1,
  useCount: row.useCount ?? 0,
  notifications: (row.notifications ?? 1) === 1,
  autofillEnabled: (row.autofillEnabled ?? 1) === 1,
})

const inScope = "(? = 'personal' OR org_id = ?)"
const scope = () => [getActiveOrgId(), getActiveOrgId()]

const select = (rest: string, ...args: unknown[]) =>
  sql<unknown[], Row>(
    `SELECT id, org_id AS orgId, title, url, icon, color, sort_order AS sortOrder, kind, app_path AS appPath, bundle_id AS bundleId,
     icon_png_base64 AS iconPngBase64, pinned, use_count AS useCount, last_used_at AS lastUsedAt, vault_entry_id AS vaultEntryId,
     notifications, autofill_enabled AS autofillEnabled, created_at AS createdAt, updated_at AS updatedAt
     FROM connected_apps WHERE ${rest}`,
  )
    .all(...args)
    .map(rowToConnectedApp)

const find = (id: string) => select(`id = ? AND ${inScope}`, id, ...scope())[0] ?? null

export const listConnectedApps = (): ConnectedApp[] => select(`${inScope} ORDER BY sort_order, created_at`, ...scope())

const columns: Record<keyof ConnectedAppPatch, string> = {
  title: 'title',
  url: 'url',
  icon: 'icon',
  color: 'color',
  notifications: 'notifications',
  pinned: 'pinned',
  vaultEntryId: 'vault_entry_id',
  autofillEnabled: 'autofill_enabled',
  appPath: 'app_path',
  bundleId: 'bundle_id',
  iconPngBase64: 'icon_png_base64',
}
const stored = (value: unknown) => (typeof value === 'boolean' ? Number(value) : value)

function written(fields: ConnectedAppPatch) {
  const given = Object.entries(columns).flatMap(([key, column]) => {
    const value = fields[key as keyof ConnectedAppPatch]
    return value === undefined ? [] : [[column, stored(value)]]
  })
  return Object.fromEntries(given) as Record<string, unknown>
}

export function createConnectedApp(draft: ConnectedAppDraft): ConnectedApp {
  const { title, url, kind = 'web' } = draft
  if (typeof title !== 'string' || !title.trim()) throw new Error('A connected app needs a name.')
  if (typeof url !== 'string' || (kind !== 'local' && !/^https?:\/\//i.test(url))) throw new Error('A connected app needs a web address.')
  const now = Date.now()
  const id = newId()
  const orgId = getActiveOrgId()
  inTransaction(() => {
    sql(
      `INSERT INTO connected_apps (id, org_id, title, url, kind, sort_order, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, (SELECT COALESCE(MAX(sort_order) + 1, 0) FROM connected_apps WHERE org_id = ?), ?, ?)`,
    ).run(id, orgId, title, url, kind === 'local' ? 'local' : 'web', orgId, now, now)
    const { title: _title, url: _url, ...more } = written(draft)
    if (Object.keys(more).length) updateColumns('connected_apps', id, more)
  })
  return find(id) as ConnectedApp
}

export function updateConnectedApp(id: string, patch: ConnectedAppPatch): ConnectedApp | null {
  const fields = written(patch)
  if (find(id) && Object.keys(fields).length) updateColumns('connected_apps', id, { ...fields, updated_at: Date.now() })
  return find(id)
}

export const deleteConnectedApp = (id: string): boolean =>
  sql(`DELETE FROM connected_apps WHERE id = ? AND ${inScope}`).run(id, ...scope()).changes > 0

export function reorderConnectedApps(orderedIds: readonly string[]): void {
  inTransaction(() => {
    const now = Date.now()
    const put = sql(`UPDATE connected_apps SET sort_order = ?, updated_at = ? WHERE id = ? AND ${inScope}`)
    orderedIds.forEach((id, index) => void put.run(index, now, id, ...scope()))
  })
}

export function touchConnectedApp(id: string): ConnectedApp | null {
  const now = Date.now()
  sql(`UPDATE connected_apps SET use_count = COALESCE(use_count, 0) + 1, last_used_at = ?, updated_at = ? WHERE id = ? AND ${inScope}`).run(
    now,
    now,
    id,
    ...scope(),
  )
  return find(id)
}

const plainHost = (host: string) => host.toLowerCase().replace(/^www\./, '')

export function findConnectedAppByHostname(hostname: string): ConnectedApp | null {
  const own = select('org_id = ? ORDER BY sort_order, created_at', getActiveOrgId())
  return own.find(({ url }) => URL.canParse(url) && plainHost(new URL(url).hostname) === plainHost(hostname)) ?? null
}
