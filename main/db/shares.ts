// Links under which the user shares things, and what others shared with the user.
import { newId } from '../../shared/newId.ts'
import type { SharedItem, SharedItemDraft, ShareLink, ShareLinkDraft, ShareScope } from '../../shared/records/desk.ts'
import { sql, sqlValue } from './statements.ts'

type LinkRow = Omit<ShareLink, 'revoked'> & { revoked: number }
const rowToShareLink = (row: LinkRow): ShareLink => ({ ...row, revoked: row.revoked === 1 })

const selectLinks = (rest: string, ...args: unknown[]) =>
  sql<unknown[], LinkRow>(
    `SELECT id, token, kind, entity_id AS entityId, label, scope, created_at AS createdAt, expires_at AS expiresAt, view_count AS viewCount, revoked,
     created_by AS createdBy FROM share_links ${rest}`,
  )
    .all(...args)
    .map(rowToShareLink)
const getShareLink = (id: string) => selectLinks('WHERE id = ?', id)[0] ?? null

export function listAllShareLinks(): ShareLink[] {
  return selectLinks('ORDER BY created_at DESC, rowid DESC')
}

export function createShareLink(draft: ShareLinkDraft): ShareLink {
  const id = newId()
  const { token, kind, entityId, label, scope, expiresAt = null, createdBy = null } = draft
  sql(
    'INSERT INTO share_links (id, token, kind, entity_id, label, scope, created_at, expires_at, created_by) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)',
  ).run(id, token, kind, entityId, label ?? '', scope, Date.now(), expiresAt, createdBy)
  return getShareLink(id) as ShareLink
}

export function revokeShareLink(id: string): boolean {
  return sql('UPDATE share_links SET revoked = 1 WHERE id = ?').run(id).changes > 0
}

export function setShareLinkScope(id: string, scope: ShareScope): ShareLink | null {
  sql('UPDATE share_links SET scope = ? WHERE id = ?').run(scope, id)
  return getShareLink(id)
}

export function deleteShareLink(id: string): boolean {
  return sql('DELETE FROM share_links WHERE id = ?').run(id).changes > 0
}

const selectItems = (rest: string, ...args: unknown[]) =>
  sql<unknown[], Omit<SharedItem, 'snapshot'> & { snapshot: string }>(
    `SELECT id, token, kind, snapshot_json AS snapshot, from_handle AS fromHandle, accepted_at AS acceptedAt, scope FROM shared_with_me ${rest}`,
  )
    .all(...args)
    .map((row): SharedItem => ({ ...row, snapshot: JSON.parse(row.snapshot) }))

export function listSharedWithMe(): SharedItem[] {
  return selectItems('ORDER BY accepted_at DESC, rowid DESC')
}

/** Accepting the same share again brings its newer content under the same id. */
export function acceptSharedItem(draft: SharedItemDraft): SharedItem {
  const { token, kind, snapshot = null, fromHandle = null, scope } = draft
  const id = sqlValue<unknown[], string>(
    `INSERT INTO shared_with_me (id, token, kind, snapshot_json, from_handle, accepted_at, scope) VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (token) DO UPDATE SET kind = excluded.kind, snapshot_json = excluded.snapshot_json, from_handle = excluded.from_handle,
     accepted_at = excluded.accepted_at, scope = excluded.scope RETURNING id`,
  ).get(newId(), token, kind, JSON.stringify(snapshot), fromHandle, Date.now(), scope)
  return selectItems('WHERE id = ?', id)[0] as SharedItem
}

export function removeSharedItem(id: string): boolean {
  return sql('DELETE FROM shared_with_me WHERE id = ?').run(id).changes > 0
}
