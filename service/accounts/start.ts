// Clears away what has had its time.
import type { Service } from '../context.ts'
import { eraseAccount } from './closing.ts'

const HOUR = 3_600_000
const DAY = 24 * HOUR
/** Crash reports are read for 30 days and usage for 13 months; a year later they are gone. */
const REPORTS = { crash: 395 * DAY, usage: 760 * DAY }

export async function start(service: Service) {
  const { query, jobs } = service
  jobs.serve('clean-up', async () => {
    const now = Date.now()
    for (const table of ['codes', 'attempts', 'sign_in_codes']) await query(`delete from ${table} where ends_at < $1`, [now])
    await query('delete from sessions where seen_at < $1', [now - 365 * DAY])
    for (const [kind, age] of Object.entries(REPORTS)) await query('delete from reports where kind = $1 and at < $2', [kind, now - age])
    for (const { id } of await query<{ id: string }>('select id from accounts where erase_at < $1 limit 20', [now]))
      await eraseAccount(service, id)
    return now + HOUR
  })
  await jobs.keepGoing('clean-up', Date.now() + HOUR)
}
