import { api } from '../lib/api/index.ts'
import { postLiveNotification } from '../lib/notice/liveNotification.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useFocusSessionStore } from '../lib/stores/focusSession.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

const NOTICE_MS = 8000

/** New mail is told once, by the system or in the window, whichever is looked at, and never into a focus session; a click opens it. */
export function announceNewMail(): void {
  api.mail.onNewMail(({ title, body, uid }) => {
    const open = () => useViewStore.getState().goMail(String(uid))
    postLiveNotification(title, body, { tag: `mail-${uid}`, onClick: open })
    const isInMail = useViewStore.getState().view.kind === 'mail'
    // There the list itself shows it.
    if (isInMail) void import('./store/mailStore.ts').then(({ useMailStore }) => useMailStore.getState().look())
    else if (document.hasFocus() && !useFocusSessionStore.getState().active)
      showNotice({ text: `${title}: ${body}`, icon: 'mail', action: { label: 'Open', run: open } }, NOTICE_MS)
  })
}
