// Links that have ended go after a month, with their files.
import type { Service } from '../context.ts'

const HOUR = 3_600_000
const MONTH = 30 * 24 * HOUR

export async function start({ query, jobs, files }: Service) {
  jobs.serve('ended-links', async () => {
    const before = Date.now() - MONTH
    await query('delete from links where expires_at < $1', [before])
    await query('delete from usable_desks where expires_at < $1', [before])
    await query('delete from handoffs where at < $1', [before])
    // Also those of links that went with their account.
    const left = await query<{ scope: string }>(
      `select distinct scope from files where scope like 'link:%' or scope like 'live:%' except
       select kind || translate(rtrim(encode(token, 'base64'), '='), '+/', '-_') from (
         select 'link:' as kind, token from links union all select 'live:', token from live_desks) alive`,
    )
    for (const { scope } of left) await files.removeAll(scope)
    await files.removeOld()
    return Date.now() + HOUR
  })
  await jobs.keepGoing('ended-links', Date.now() + HOUR)
}
