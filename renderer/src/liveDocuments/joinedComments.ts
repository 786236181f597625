// Which comments of one's own document have joined those of its shared one. Each has the same copy wherever it is shared from.
import { readStored, writeStored } from '../lib/storeKit/stored.ts'

const KEY = 'zv.liveDocuments.joinedComments'
const MOST_REMEMBERED = 2000

export async function idOfCopy(liveId: string, commentId: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(`${liveId} ${commentId}`))
  return `cmt_${[...new Uint8Array(digest, 0, 8)].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`
}

/** A copy that was deleted later is no reason to show the comment as a private one again. */
export function joinedComments(): ReadonlySet<string> {
  const stored = readStored(KEY)
  return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [])
}
export function noteJoined(commentId: string): void {
  writeStored(KEY, [commentId, ...[...joinedComments()].filter((id) => id !== commentId)].slice(0, MOST_REMEMBERED))
}
