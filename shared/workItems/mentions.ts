// The people, desks, rooms and plans that an item is about, as JSON text.
import { isObject, parseJson } from '../records/common.ts'

export const MENTION_KINDS = ['person', 'desk', 'room', 'plan'] as const
export interface ItemMention {
  kind: (typeof MENTION_KINDS)[number]
  id: string
  title: string
}
const LONGEST_TITLE = 120
const MOST = 50

export function parseMentions(stored: string | null | undefined): ItemMention[] {
  const list = parseJson(stored)
  const mentions = new Map<string, ItemMention>()
  for (const entry of Array.isArray(list) ? list : []) {
    if (mentions.size === MOST) break
    if (!isObject(entry)) continue
    const kind = MENTION_KINDS.find((known) => known === entry.kind)
    const id = typeof entry.id === 'string' ? entry.id.trim() : ''
    const title = typeof entry.title === 'string' ? entry.title.trim().slice(0, LONGEST_TITLE) : ''
    if (kind && id && !mentions.has(`${kind}:${id}`)) mentions.set(`${kind}:${id}`, { kind, id, title: title || kind })
  }
  return [...mentions.values()]
}

export const formatMentions = (mentions: readonly ItemMention[]): string | null => (mentions.length ? JSON.stringify(mentions) : null)
