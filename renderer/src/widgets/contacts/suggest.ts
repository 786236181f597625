// Who a desk is probably about, from what is already known on this computer.

export interface PeopleSuggestion {
  /** The address, "name:…" or "acct:…". */
  key: string
  name: string
  email: string | null
  source: 'mail' | 'task' | 'calendar' | 'org'
  reason: string
  weight: number
  accountId?: string
}
export interface SuggestionInput {
  /** People on the desk. */
  existing: readonly { email: string | null; accountId: string | null; name: string }[]
  /** The user's own addresses. */
  self: readonly string[]
  mail: readonly { fromAddress: string; fromName: string }[]
  assignees: readonly string[]
  organisers: readonly string[]
  orgMembers: readonly { accountId: string; name: string; email: string | null }[]
}

const plain = (text: string) => text.normalize('NFC').trim().replace(/\s+/g, ' ').toLowerCase()
const MACHINE =
  /^(no-?reply|do-?not-?reply|mailer-daemon|postmaster|bounces?|notifications?|newsletter|news|info|support|hello|team|sales|billing)([+._-].*)?@/
const isPerson = (address: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address) && !MACHINE.test(address)
/** "maya.lind@…" is Maya Lind. */
const nameOf = (address: string) =>
  (address.split('@')[0] ?? address)
    .split(/[._+-]+/)
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')

function countBy<T>(list: readonly T[], keyOf: (one: T) => string): Map<string, { first: T; count: number }> {
  const found = new Map<string, { first: T; count: number }>()
  for (const one of list) {
    const entry = found.get(keyOf(one))
    if (entry) entry.count++
    else found.set(keyOf(one), { first: one, count: 1 })
  }
  return found
}

export function suggestDeskPeople(
  { existing, self, mail, assignees, organisers, orgMembers }: SuggestionInput,
  limit = 8,
): PeopleSuggestion[] {
  const known = new Set(self.map(plain))
  for (const { email, accountId, name } of existing) {
    if (email) known.add(plain(email))
    if (accountId) known.add(`acct:${accountId}`)
    known.add(`name:${plain(name)}`)
  }
  const found = new Map<string, PeopleSuggestion>()
  const add = (suggestion: PeopleSuggestion) => {
    if (known.has(suggestion.key)) return
    const before = found.get(suggestion.key)
    if (!before) return void found.set(suggestion.key, suggestion)
    before.weight += suggestion.weight
    before.email ??= suggestion.email
  }
  for (const [key, { first, count }] of countBy(mail, ({ fromAddress }) => plain(fromAddress))) {
    if (!isPerson(key)) continue
    const reason = count === 1 ? 'emailed you once' : `emailed you ${count} times`
    const name = first.fromName.trim() || nameOf(key)
    add({ key, name, email: first.fromAddress.trim(), source: 'mail', reason, weight: 10 + Math.min(20, 2 * count) })
  }
  for (const [name, { count }] of countBy(
    assignees.flatMap((one) => one.trim() || []),
    (one) => one,
  )) {
    const reason = count === 1 ? 'assigned 1 task here' : `assigned ${count} tasks here`
    add({ key: `name:${plain(name)}`, name, email: null, source: 'task', reason, weight: 14 + Math.min(10, 2 * count) })
  }
  for (const organiser of organisers) {
    const key = plain(organiser)
    if (isPerson(key))
      add({ key, name: nameOf(key), email: organiser.trim(), source: 'calendar', reason: 'organised a meeting', weight: 12 })
  }
  for (const { accountId, name, email } of orgMembers) {
    if (email && known.has(plain(email))) continue
    add({ key: `acct:${accountId}`, name, email, source: 'org', reason: 'in your organisation', weight: 8, accountId })
  }
  return [...found.values()].sort((a, b) => b.weight - a.weight || a.name.localeCompare(b.name)).slice(0, limit)
}
