// The content of cards, and the little formatting in them.
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export interface CardContent {
  title: string
  body: string
  accent: string
  icon: string
  bgFill: boolean
}
export const CARD_ACCENTS = ['#6366f1', '#0ea5e9', '#14b8a6', '#10b981', '#f59e0b', '#ef4444', '#ec4899', '#8b5cf6', '#78716c'] as const

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** What else the object holds stays in it. Text that is no object becomes the body. */
export function readCard(content: string): CardContent {
  const stored = parseJson(content)
  const card = isObject(stored) ? stored : { body: content }
  return {
    ...card,
    title: textOf(card.title),
    body: textOf(card.body),
    accent: /^#[0-9a-f]{3,8}$/i.test(textOf(card.accent)) ? textOf(card.accent) : CARD_ACCENTS[0],
    icon: textOf(card.icon),
    bgFill: card.bgFill === true,
  }
}

export type CardPiece = { type: 'text' | 'bold' | 'italic'; text: string } | { type: 'link'; text: string; href: string }

// Links before bold, bold before italics: an address may hold asterisks.
const PIECES =
  /\[([^\]\n]+)\]\(((?:https?:\/\/|mailto:)[^\s)]+)\)|\*\*(\S(?:.*?\S)?)\*\*|\*(\S(?:[^*\n]*?\S)?)\*|(https?:\/\/[^\s<>()]*[^\s<>().,;:!?'"])/g

export function parseCardInline(text: string): CardPiece[] {
  const pieces: CardPiece[] = []
  let from = 0
  for (const match of text.matchAll(PIECES)) {
    const [whole, label, address, bold, italic, bare] = match
    // A mention is written like a link with "@" before it.
    if (match.index > from) pieces.push({ type: 'text', text: text.slice(from, match.index) })
    if (label && address) pieces.push({ type: 'link', text: label, href: address })
    else if (bold) pieces.push({ type: 'bold', text: bold })
    else if (italic) pieces.push({ type: 'italic', text: italic })
    else if (bare) pieces.push({ type: 'link', text: bare, href: bare })
    from = match.index + whole.length
  }
  if (from < text.length) pieces.push({ type: 'text', text: text.slice(from) })
  return pieces
}
