// What stands in the composer as the text of a message, with the things it names; and sent messages cut the other way round.

import type { ThreadMention } from '../../../../shared/assistant/types.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { mentionKey } from '../store/chatState.ts'

export const mentionText = ({ title }: { title: string }): string => `@${title}`

const textOr = (value: unknown, otherwise: string) => (typeof value === 'string' && value ? value : otherwise)

function readMention(attrs: unknown): ThreadMention | null {
  const { kind, id, title, icon, taskId, conversationKey } = isObject(attrs) ? attrs : {}
  if (typeof kind !== 'string' || typeof id !== 'string' || typeof title !== 'string' || !kind || !id || !title) return null
  return {
    kind,
    id,
    title,
    icon: textOr(icon, 'attachment'),
    taskId: textOr(taskId, '') || null,
    conversationKey: textOr(conversationKey, ''),
  }
}

export function serializeComposer(tree: unknown): { text: string; refs: ThreadMention[] } {
  const refs = new Map<string, ThreadMention>()
  const read = (node: unknown): string => {
    if (!isObject(node)) return ''
    if (node.type === 'text') return typeof node.text === 'string' ? node.text : ''
    if (node.type === 'hardBreak') return '\n'
    if (node.type === 'mention') {
      const mention = readMention(node.attrs)
      if (!mention) return ''
      const key = mentionKey(mention)
      if (!refs.has(key)) refs.set(key, mention)
      return mentionText(mention)
    }
    const inner = (Array.isArray(node.content) ? node.content : []).map(read).join('')
    return node.type === 'paragraph' || node.type === 'heading' ? `${inner}\n` : inner
  }
  return { text: read(tree).replace(/\n+$/, ''), refs: [...refs.values()] }
}

export type TurnPiece<Ref> = { type: 'text'; text: string } | { type: 'mention'; mention: Ref }

/** The longest titles first, or "@Q3 plan" would show as "Q3". */
export function splitTurnMentions<Ref extends { title: string }>(text: string, refs: readonly Ref[]): TurnPiece<Ref>[] {
  const kept: { from: number; to: number; mention: Ref }[] = []
  for (const mention of [...refs].sort((a, b) => b.title.length - a.title.length)) {
    if (!mention.title.trim()) continue
    const words = mentionText(mention)
    for (let from = text.indexOf(words); from >= 0; from = text.indexOf(words, from + 1)) {
      const to = from + words.length
      if (kept.some((one) => from < one.to && to > one.from)) continue
      kept.push({ from, to, mention })
      break
    }
  }
  const pieces: TurnPiece<Ref>[] = []
  let at = 0
  for (const { from, to, mention } of kept.sort((a, b) => a.from - b.from)) {
    if (from > at) pieces.push({ type: 'text', text: text.slice(at, from) })
    pieces.push({ type: 'mention', mention })
    at = to
  }
  if (at < text.length) pieces.push({ type: 'text', text: text.slice(at) })
  return pieces
}
