// The numbers that a server gives its messages: pages of them, and how a request names many.

export interface UidPage {
  uids: number[]
  hasMore: boolean
  nextCursor: number | null
}

/** The newest messages below the cursor. */
export function pageOfUids(all: readonly number[], limit: number, beforeUid?: number | null): UidPage {
  const size = Math.max(1, Math.floor(limit) || 1)
  const below = all.filter((uid) => Number.isFinite(uid) && (beforeUid == null || uid < beforeUid)).sort((a, b) => a - b)
  const uids = below.slice(-size)
  return { uids, hasMore: below.length > uids.length, nextCursor: uids[0] ?? null }
}

/** 1, 2, 3, 5, 7 and 8 are "1:3,5,7:8". */
export function uidRange(uids: readonly number[]): string {
  const runs: [first: number, last: number][] = []
  for (const uid of [...new Set(uids)].sort((a, b) => a - b)) {
    const run = runs.at(-1)
    if (run && run[1] === uid - 1) run[1] = uid
    else runs.push([uid, uid])
  }
  return runs.map(([first, last]) => (first === last ? String(first) : `${first}:${last}`)).join(',')
}
