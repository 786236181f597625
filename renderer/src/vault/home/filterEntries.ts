import type { VaultEntry } from '../../../../shared/records/vault.ts'

export function filterEntries(entries: readonly VaultEntry[], query: string): readonly VaultEntry[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return entries
  return entries.filter(({ title, url, username }) => `${title} ${url ?? ''} ${username ?? ''}`.toLowerCase().includes(wanted))
}

/** The second line of an entry: who signs in, else where. */
export function whoOrWhere({ username, url }: VaultEntry): string {
  if (username) return username
  if (!url) return '—'
  return URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') || url : url
}
