// What "@" offers in a document. The chosen one becomes a link to the thing itself.
import type { Editor } from '@tiptap/core'
import { useEffect, useRef, useState } from 'react'
import { mentionAddress } from '../../../../shared/mentions/mentions.ts'
import type { MentionCandidate } from '../../lib/mentions/candidates.ts'
import { MentionPickerList } from '../../lib/mentions/MentionPickerList.tsx'
import { useMentionAutocomplete } from '../../lib/mentions/useMentionAutocomplete.ts'
import type { MentionAt } from './mentionQuery.ts'

/**
 * Shows the list of candidates beside an "@" and puts the chosen one into the text as a link. The
 * editor extension reports the query and the keys through two callbacks in its storage, which are
 * set here while the menu is mounted. The query goes on to the autocomplete, whose list then
 * answers the keys.
 */
const ignore = () => undefined

export function MentionMenu({ editor }: { editor: Editor }) {
  const [at, setAt] = useState<MentionAt | null>(null)
  const mentions = useMentionAutocomplete('', ignore)

  const choose = (candidate: MentionCandidate) => {
    if (!at) return
    mentions.close()
    const link = { type: 'link', attrs: { href: mentionAddress(candidate) } }
    const content = [
      { type: 'text', text: candidate.title, marks: [link] },
      { type: 'text', text: ' ' },
    ]
    // Replaces the "@" and the query with the linked title and a plain space. The link mark is
    // taken off afterwards so that the next words typed are not part of the link.
    editor.chain().focus().insertContentAt({ from: at.from, to: at.to }, content).unsetMark('link').run()
  }
  // The callbacks below are set once per editor. Through this ref they reach the present list and
  // range; otherwise they would keep those of the first render, where "at" is null and choosing
  // does nothing.
  const latest = useRef({ mentions, choose })
  latest.current = { mentions, choose }

  useEffect(() => {
    const storage = editor.storage.mentionQuery
    storage.onQuery = (mention) => {
      setAt(mention)
      const text = mention ? `@${mention.query}` : ''
      latest.current.mentions.onInput(text, text.length)
    }
    storage.onKeyDown = (event) => {
      const { mentions: list, choose: take } = latest.current
      // False leaves the key to the editor. While an input method is composing, Enter belongs to
      // it and must not choose.
      if (!list.open || event.isComposing) return false
      const active = list.candidates[list.activeIndex]
      if ((event.key === 'Enter' || event.key === 'Tab') && active) {
        take(active)
        return true
      }
      const press = { key: event.key, nativeEvent: event, preventDefault: () => event.preventDefault(), stopPropagation: ignore }
      return list.onKeyDown(press as unknown as Parameters<typeof list.onKeyDown>[0])
    }
    return () => {
      storage.onQuery = null
      storage.onKeyDown = null
    }
  }, [editor])

  return at?.rect ? <MentionPickerList mentions={{ ...mentions, choose }} at={at.rect} /> : null
}
