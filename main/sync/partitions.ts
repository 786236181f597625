// The names under which single edits travel, such as "w:org:<id>": a kind of thing, and to whom it belongs.
import { PERSONAL_ORG_ID } from '../../shared/records/common.ts'
import { getSelfAccountId } from '../db/session.ts'
import type { Scope } from './scopes.ts'

/** Null for what is none of ours. */
export function scopeOfPartition(key: string): Scope | null {
  const [, kind, id] = /^[a-z]+:(acct|org|desk):(.+)$/.exec(key) ?? []
  if (!kind || !id) return null
  if (kind === 'acct') return id === getSelfAccountId() ? PERSONAL_ORG_ID : null
  return `${kind}:${id}`
}

/** Null while nobody is signed in. */
export function partitionOf(kind: string, scope: Scope): string | null {
  if (scope !== PERSONAL_ORG_ID) return `${kind}:${scope}`
  const accountId = getSelfAccountId()
  return accountId && `${kind}:acct:${accountId}`
}
