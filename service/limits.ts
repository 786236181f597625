// How often something may be tried. Guesses are counted in the database, so that all processes share them.
import type { Query } from './database.ts'
import { Refusal } from './rights.ts'

const WINDOW = 15 * 60_000
const DAY = 86_400_000
/** Wrong passwords of a stranger lock the owner of an account out only where they come from many places. */
const TRIES = { email: 10, signIn: 10, account: 100, address: 50, codesOfDay: 50 }
/** A window asks for many things as it opens, then for little. */
const PER_SECOND = 50
const AT_ONCE = 200
const PAGES_PER_SECOND = 5
const PAGES_AT_ONCE = 50

export const tooManyAttempts = () =>
  new Refusal(429, 'Too many attempts. Wait 15 minutes, then try again.', { error: 'Too many attempts. Wait 15 minutes, then try again.' })

export function makeLimits(query: Query) {
  const left = new Map<string, { count: number; at: number }>()

  return {
    /** Counts before the answer is known: many guesses sent at once would otherwise all be let through. */
    async attempt(kind: keyof typeof TRIES, who: string): Promise<void> {
      const now = Date.now()
      const [{ count }] = (await query<{ count: number }>(
        `insert into attempts values ($1, 1, $2) on conflict (key) do update set
           count = case when attempts.ends_at < $3 then 1 else attempts.count + 1 end,
           ends_at = case when attempts.ends_at < $3 then excluded.ends_at else attempts.ends_at end
         returning count`,
        [`${kind}:${who}`, now + (kind === 'codesOfDay' ? DAY : WINDOW), now],
      )) as [{ count: number }]
      if (count <= TRIES[kind]) return
      throw kind === 'codesOfDay' ? new Refusal(429, 'Too many wrong codes today. Try again tomorrow.') : tooManyAttempts()
    },
    /** A right password was no guess. */
    async forgive(kind: keyof typeof TRIES, who: string): Promise<void> {
      await query('update attempts set count = greatest(count - 1, 0) where key = $1', [`${kind}:${who}`])
    },
    /** Pages are large, and whoever opens them needs no account. */
    page(address: string): void {
      this.request(`pages of ${address}`, PAGES_PER_SECOND, PAGES_AT_ONCE)
    },
    request(who: string, perSecond = PER_SECOND, atOnce = AT_ONCE): void {
      const now = Date.now()
      if (left.size > 10_000) for (const [other, { at }] of left) if (now - at > 60_000) left.delete(other)
      const before = left.get(who) ?? { count: atOnce, at: now }
      const count = Math.min(atOnce, before.count + ((now - before.at) / 1000) * perSecond) - 1
      if (count < 0) throw new Refusal(429, 'Too many requests just now. Wait a moment and try again.')
      left.set(who, { count, at: now })
    },
  }
}
export type Limits = ReturnType<typeof makeLimits>
