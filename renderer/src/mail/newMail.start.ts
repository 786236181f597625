import { api } from '../lib/api/index.ts'
import { postLiveNotification } from '../lib/notice/liveNotification.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

/** New mail is told once; a click on the notice opens the message. */
export function announceNewMail(): void {
  api.mail.onNewMail(({ title, body, uid }) =>
    postLiveNotification(title, body, { tag: `mail-${uid}`, onClick: () => useViewStore.getState().goMail(String(uid)) }),
  )
}
