// What the list of a conversation shows, in order: messages, with the days above the first of each, and what is on its way.
// A day is no row of its own: the list holds on to a row when an earlier page comes, and the day would move up to its new first message.
import type { TeamMessage } from '../../../../shared/service/messages.ts'
import type { Outgoing } from '../store/state.ts'

export type Row =
  /** `isFirst`: somebody else wrote before, or long ago. */
  | { kind: 'message'; key: string; message: TeamMessage; isFirst: boolean; isNewDay: boolean }
  | { kind: 'outgoing'; key: string; message: Outgoing }

const PAUSE_MS = 5 * 60_000
const dayOf = (time: number) => new Date(time).setHours(0, 0, 0, 0)

/** Whoever goes from one long conversation to another and back finds both as they were. */
const known = new WeakMap<readonly TeamMessage[], readonly Row[]>()

export function conversationRows(messages: readonly TeamMessage[], outgoing: readonly Outgoing[]): readonly Row[] {
  const rows = known.get(messages) ?? rowsOf(messages)
  known.set(messages, rows)
  if (!outgoing.length) return rows
  return [...rows, ...outgoing.map((message): Row => ({ kind: 'outgoing', key: message.id, message }))]
}

function rowsOf(messages: readonly TeamMessage[]): Row[] {
  const rows: Row[] = []
  let before: TeamMessage | undefined
  let dayEnds = 0
  for (const message of messages) {
    // A day is looked up once, not for each of ten thousand messages.
    const isNewDay = message.createdAt >= dayEnds
    if (isNewDay) {
      const day = dayOf(message.createdAt)
      dayEnds = new Date(day).setDate(new Date(day).getDate() + 1)
      before = undefined
    }
    const isFirst = before?.fromAccount !== message.fromAccount || message.createdAt - before.createdAt > PAUSE_MS
    rows.push({ kind: 'message', key: message.id, message, isFirst, isNewDay })
    before = message
  }
  return rows
}
