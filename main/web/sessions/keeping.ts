// Which cookies of connected applications live on after the application ends. Many sites sign the user in with cookies that a
// browser drops when it closes; these get a date instead.
import type { Cookie } from '../../platform/contract.ts'

const DAY = 24 * 60 * 60
export const KEEP_SECONDS = 30 * DAY
const PREFIX = 'persist:connectedapp-'

export const connectedAppIdOf = (session: string): string | null => (session.startsWith(PREFIX) && session.slice(PREFIX.length)) || null

export const cookieKey = (session: string, { domain, path, name, partitionKey }: Cookie): string =>
  [session, domain.toLowerCase(), path || '/', name, ...(partitionKey ? [partitionKey.topLevelSite] : [])].join('\t')

/** The date that we gave each cookie, in seconds. */
export type Kept = Readonly<Record<string, number>>

export interface Pass {
  /** To be set again, with a date. */
  extend: Cookie[]
  kept: Kept
}

// Dates come back rounded.
const isOurs = (expires: number | undefined, given: number | undefined) =>
  expires !== undefined && given !== undefined && Math.abs(expires - given) < 2

/** Looks at all cookies of one session. Where the site has chosen a date itself, that one stands. */
export function planKeeping(session: string, cookies: readonly Cookie[], before: Kept, nowSeconds: number): Pass {
  const kept = Object.fromEntries(Object.entries(before).filter(([key]) => !key.startsWith(`${session}\t`)))
  const extend: Cookie[] = []
  const until = Math.floor(nowSeconds) + KEEP_SECONDS
  for (const cookie of cookies) {
    const key = cookieKey(session, cookie)
    const given = before[key]
    const isKept = given !== undefined && isOurs(cookie.expires, given)
    // The time runs from the last use: once a day the date moves on.
    if ((cookie.expires === undefined && cookie.domain) || (isKept && given < until - DAY)) {
      extend.push({ ...cookie, expires: until })
      kept[key] = until
    } else if (isKept) kept[key] = given
  }
  return { extend, kept }
}

/** Those that still have our date, as the site had set them. */
export function planRelease(session: string, cookies: readonly Cookie[], kept: Kept): Cookie[] {
  return cookies.filter((cookie) => isOurs(cookie.expires, kept[cookieKey(session, cookie)])).map(({ expires: _, ...cookie }) => cookie)
}
