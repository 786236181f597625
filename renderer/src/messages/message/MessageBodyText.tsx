// The words of a message. They are text, never markup; people and addresses in them stand out.
import { type ReactNode, useMemo } from 'react'
import { parseBriefLink, parseMeetingBriefMessage } from '../../../../shared/messages/brief.ts'
import { splitAtMentions } from '../../../../shared/people/handles.ts'
import type { ConversationMember } from '../../../../shared/service/messages.ts'
import { join } from '../../lib/kit/join.ts'
import { joinByLink } from '../../lib/services/meetingRoom.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { linkName, memberName } from '../names.ts'
import { fileBrief } from '../store/briefs.ts'
import styles from './message.module.css'

const ADDRESS = /\b(?:https?:\/\/[^\s<>"']+[^\s<>"'.,;:!?)\]}]|ombrix:\/\/(?:meet|brief)[^\s<>"']+)/gi

function open(address: string, message: string): void {
  const brief = parseBriefLink(address) && parseMeetingBriefMessage(message)
  if (brief) void fileBrief(brief)
  else if (!joinByLink(address)) useWebPanel.getState().openWeb(address)
}

function withLinks(text: string): ReactNode[] {
  const parts: ReactNode[] = []
  let end = 0
  for (const { 0: address, index } of text.matchAll(ADDRESS)) {
    parts.push(text.slice(end, index))
    parts.push(
      <button key={index} type="button" className={styles.link} onClick={() => open(address, text)}>
        {linkName(address)}
      </button>,
    )
    end = index + address.length
  }
  return [...parts, text.slice(end)]
}

interface Props {
  text: string
  members: readonly ConversationMember[]
  myHandle: string | undefined
}
export function MessageBodyText({ text, members, myHandle }: Props) {
  const parts = useMemo(() => {
    if (!text.includes('@')) return [{ text }]
    const known = new Set(members.map(({ handle }) => handle.toLowerCase()))
    return splitAtMentions(text, (handle) => known.has(handle))
  }, [text, members])
  return parts.map(({ text: words, handle }, index) =>
    handle ? (
      <span
        // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
        key={index}
        className={join(styles.mention, handle === myHandle?.toLowerCase() && styles.me)}
        data-tip={memberName(members.find((member) => member.handle.toLowerCase() === handle))}
      >
        {words}
      </span>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
      <span key={index}>{withLinks(words)}</span>
    ),
  )
}
