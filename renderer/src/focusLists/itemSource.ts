// Goes to where an item came from: a meeting, a chat message, a mail, or a page.
import { parseConversationLink } from '../../../shared/workItems/conversationLink.ts'
import { parseMailLink } from '../../../shared/workItems/mailLink.ts'
import { openLetter } from '../lib/services/openLetter.ts'
import { useWebPanel } from '../lib/stores/webPanel.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { askWindow } from '../lib/view/windowEvents.ts'

const MEETING = 'ombrix://meeting/'

export function openItemSource(address: string): void {
  if (address.startsWith(MEETING)) {
    const { pathname, searchParams } = new URL(address.slice('ombrix:'.length), 'https://meeting')
    useViewStore.getState().goMeetings()
    askWindow('zv:open-meeting', { id: decodeURIComponent(pathname.slice(1)), ...Object.fromEntries(searchParams) })
    return
  }
  const mail = parseMailLink(address)
  if (mail) return void openLetter(mail.uid, mail.messageId)
  const place = parseConversationLink(address)
  if (place) {
    useViewStore.getState().goMessages()
    askWindow('zv:open-conversation', place)
  } else if (/^https?:/i.test(address)) useWebPanel.getState().openWeb(address)
}
