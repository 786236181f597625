// The tokens with which outside programs are let in. Only a hash of each is stored: a token can be taken back, never read again.
import { createHash, randomBytes } from 'node:crypto'
import { API_SCOPES, type ApiScope, type ApiToken, type NewApiToken, TOKEN_PREFIX } from '../../shared/localApi/access.ts'
import { newId } from '../../shared/newId.ts'
import { parseJson } from '../../shared/records/common.ts'
import { sql } from '../db/statements.ts'

const TOKEN_BYTES = 32
/** A stamp is written to the disk, which takes longer than most calls: one a minute says as much to whoever reads it. */
const STAMP_MS = 60_000

interface TokenRow {
  id: string
  name: string
  scopes: string
  createdAt: number
  lastUsedAt: number | null
}
const SELECT = 'SELECT id, name, scopes_json AS scopes, created_at AS createdAt, last_used_at AS lastUsedAt FROM zv_api_tokens'

export const hashToken = (raw: string): string => createHash('sha256').update(raw).digest('hex')

function parseScopes(stored: string): string[] {
  const scopes = parseJson(stored)
  return Array.isArray(scopes) ? scopes : ['read']
}
const toToken = (row: TokenRow): ApiToken => ({ ...row, scopes: parseScopes(row.scopes) })

const isScope = (scope: unknown): scope is ApiScope => API_SCOPES.some((known) => known === scope)

/** Scopes that are not known are dropped; without any the token may only read. */
export function createToken(name: string, scopes: unknown): NewApiToken {
  const known = [...new Set((Array.isArray(scopes) ? scopes : []).filter(isScope))]
  const secret = TOKEN_PREFIX + randomBytes(TOKEN_BYTES).toString('hex')
  const token: ApiToken = {
    id: newId(),
    name: name.trim() || 'Token',
    scopes: known.length ? known : ['read'],
    createdAt: Date.now(),
    lastUsedAt: null,
  }
  sql('INSERT INTO zv_api_tokens (id, name, token_hash, scopes_json, created_at) VALUES (?, ?, ?, ?, ?)').run(
    token.id,
    token.name,
    hashToken(secret),
    JSON.stringify(token.scopes),
    token.createdAt,
  )
  return { token, secret }
}

/** Newest first. */
export function listTokens(): ApiToken[] {
  return sql<[], TokenRow>(`${SELECT} ORDER BY created_at DESC, rowid DESC`).all().map(toToken)
}

export function revokeToken(id: string): boolean {
  return sql('DELETE FROM zv_api_tokens WHERE id = ?').run(id).changes > 0
}

/** Whose token this is; null for an unknown one. Its use is noted. */
export function verifyToken(raw: string, now = Date.now()): Pick<ApiToken, 'id' | 'name' | 'scopes'> | null {
  if (!raw) return null
  const row = sql<[string], TokenRow>(`${SELECT} WHERE token_hash = ?`).get(hashToken(raw))
  if (!row) return null
  const { id, name, scopes, lastUsedAt } = row
  if (lastUsedAt === null || Math.abs(now - lastUsedAt) >= STAMP_MS)
    sql('UPDATE zv_api_tokens SET last_used_at = ? WHERE id = ?').run(now, id)
  return { id, name, scopes: parseScopes(scopes) }
}
