// Begins the answer to the open message. That may still be on its way, while whoever pressed Reply writes already: their words wait for
// the answer and are no commands meanwhile.
import { useMailStore } from '../store/mailStore.ts'
import type { ComposeDraft } from './keptDraft.ts'

let typed: string | null = null

function keepTyped(event: KeyboardEvent): void {
  const { key, target } = event
  if (typed === null || event.metaKey || event.ctrlKey || event.altKey) return
  if (target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'))) return
  if (key === 'Backspace') typed = typed.slice(0, -1)
  else if (key === 'Enter') typed += '\n'
  else if (key.length === 1) typed += key
  else return
  event.preventDefault()
  event.stopImmediatePropagation()
}

function withWords(draft: ComposeDraft, words: string): ComposeDraft {
  const listed = (list: readonly string[] = []) => list.join(', ')
  const { to, cc, bcc, subject = '', text = '' } = draft
  return { ...draft, written: { to: listed(to), cc: listed(cc), bcc: listed(bcc), subject, text: words + text } }
}

/** The same letter, and the same people. */
const isSameAnswer = (one: ComposeDraft, other: ComposeDraft): boolean =>
  Boolean(other.inReplyTo) && one.inReplyTo === other.inReplyTo && `${one.to} ${one.cc}` === `${other.to} ${other.cc}`

export async function answerOpen(all: boolean): Promise<void> {
  if (typed !== null) return
  typed = ''
  addEventListener('keydown', keepTyped, true)
  try {
    const draft = await useMailStore.getState().replyWhenRead(all)
    if (!draft) return
    const { aside, writeOn, startCompose } = useMailStore.getState()
    const begun = aside.find((kept) => isSameAnswer(kept.draft, draft))
    if (typed) startCompose(withWords(draft, typed))
    else if (begun) writeOn(begun.id)
    else startCompose(draft)
  } finally {
    removeEventListener('keydown', keepTyped, true)
    typed = null
  }
}
