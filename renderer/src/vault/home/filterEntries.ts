import type { VaultEntry } from '../../../../shared/records/vault.ts'
import { findWords } from '../../lib/page/FindField.tsx'

export function filterEntries(entries: readonly VaultEntry[], query: string): readonly VaultEntry[] {
  if (!query.trim()) return entries
  const isSought = findWords(query)
  return entries.filter(({ title, url, username }) => isSought(`${title} ${url ?? ''} ${username ?? ''}`))
}

/** The second line of an entry: who signs in, else where. */
export function whoOrWhere({ username, url }: VaultEntry): string {
  if (username) return username
  if (!url) return '—'
  return URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') || url : url
}
