// Goes to where an item came from: a meeting, a chat message, or a page.
import { parseConversationLink } from '../../../shared/workItems/conversationLink.ts'
import { useWebPanel } from '../lib/stores/webPanel.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

const MEETING = 'ombrix://meeting/'

export function openItemSource(address: string): void {
  const announce = (name: string, detail: unknown) => dispatchEvent(new CustomEvent(name, { detail }))
  if (address.startsWith(MEETING)) {
    const { pathname, searchParams } = new URL(address.slice('ombrix:'.length), 'https://meeting')
    useViewStore.getState().goMeetings()
    announce('zv:open-meeting', { id: decodeURIComponent(pathname.slice(1)), ...Object.fromEntries(searchParams) })
    return
  }
  const place = parseConversationLink(address)
  if (place) {
    useViewStore.getState().goMessages()
    announce('zv:open-conversation', place)
  } else if (/^https?:/i.test(address)) useWebPanel.getState().openWeb(address)
}
