// Writing text into widgets that hold text: stickies, notes, Markdown notes and cards.
import { isObject, parseJson } from '../records/common.ts'

const CARD_ACCENT = '#6366f1'

export function newCardContent(title: string, body: string): string {
  return JSON.stringify({ title, body, accent: CARD_ACCENT })
}

const joined = (old: string, text: string) => (old.trim() ? `${old.trimEnd()}\n${text}` : text)

/** The widget's new content, or null when a widget of that kind takes no text. */
export function appendToWidgetText(kind: string, content: string, text: string, mode: 'append' | 'replace'): string | null {
  if (kind === 'sticky' || kind === 'note' || kind === 'markdown') return mode === 'replace' ? text : joined(content, text)
  if (kind !== 'card') return null
  const stored = parseJson(content)
  // A card whose content is plain text keeps that text.
  const card = isObject(stored) ? stored : { body: content }
  const body = typeof card.body === 'string' ? card.body : ''
  return JSON.stringify({ ...card, body: mode === 'replace' ? text : joined(body, text) })
}

/** Adds the reason once, however often the same suggestion is accepted. */
export function appendSuggestionReason(note: string, reason: string): string {
  const old = note.trim()
  if (!reason.trim()) return old
  const line = `Why Ombrix suggested this: ${reason.trim()}`
  if (!old) return line
  return old.includes(line) ? old : `${old}\n\n${line}`
}
