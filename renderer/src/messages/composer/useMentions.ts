// People who are offered while somebody types "@".
import { type KeyboardEvent, useState } from 'react'
import { activeMentionQuery, completeMention } from '../../../../shared/people/handles.ts'
import type { ConversationMember } from '../../../../shared/service/messages.ts'
import { memberName } from '../names.ts'

const MOST = 6

export function suggestMembers(text: string, members: readonly ConversationMember[]): readonly ConversationMember[] {
  const query = activeMentionQuery(text)?.toLowerCase()
  if (query === undefined) return []
  const begins = (words: string) => words.toLowerCase().startsWith(query)
  return members.filter((member) => member.handle && (begins(member.handle) || begins(memberName(member, member.handle)))).slice(0, MOST)
}

export function useMentions(text: string, members: readonly ConversationMember[], setText: (text: string) => void) {
  const [active, setActive] = useState(0)
  /** Where the "@" stands whose people are not wanted. */
  const [closed, setClosed] = useState(-1)
  const at = text.lastIndexOf('@')
  if (at < 0 && closed >= 0) setClosed(-1)
  const found = at === closed ? [] : suggestMembers(text, members)
  const index = Math.min(active, found.length - 1)
  const pick = ({ handle }: ConversationMember) => {
    setText(completeMention(text, handle))
    setActive(0)
  }
  /** True when the key was for the list. */
  const onKeyDown = (event: KeyboardEvent): boolean => {
    const chosen = found[index]
    if (!chosen) return false
    if (event.key === 'ArrowDown') setActive((index + 1) % found.length)
    else if (event.key === 'ArrowUp') setActive((index - 1 + found.length) % found.length)
    else if (event.key === 'Enter' || event.key === 'Tab') pick(chosen)
    else if (event.key === 'Escape') setClosed(at)
    else return false
    event.preventDefault()
    event.stopPropagation()
    return true
  }
  return { found, index, pick, onKeyDown }
}
