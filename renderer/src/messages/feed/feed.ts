// Small rules of the feed: its age marks, and the conversations that stay at its top.
import type { TeamConversation } from '../../../../shared/service/messages.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

export function relativeAge(time: number | null | undefined, now = Date.now()): string {
  if (!time) return ''
  const age = now - time
  if (age < MINUTE) return 'now'
  if (age < HOUR) return `${Math.floor(age / MINUTE)}m`
  return age < DAY ? `${Math.floor(age / HOUR)}h` : `${Math.floor(age / DAY)}d`
}

const KEY = 'ombri-flow-pins'
export function readFeedPins(): ReadonlySet<string> {
  const stored = readStored(KEY)
  return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [])
}
export const writeFeedPins = (pins: ReadonlySet<string>): void => writeStored(KEY, [...pins])

/** Pinned ones first, then those with something new, then the latest. */
export const inFeedOrder = (conversations: readonly TeamConversation[], pins: ReadonlySet<string>): TeamConversation[] => {
  const rank = ({ id, mentioned, unreadCount }: TeamConversation) => (pins.has(id) ? 0 : mentioned ? 1 : unreadCount > 0 ? 2 : 3)
  return [...conversations].sort((one, other) => rank(one) - rank(other) || other.lastMessageAt - one.lastMessageAt)
}
