// Addresses that open outside of the application.
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'

/** A page in the user's browser, a mail address in their mail program. The user hears when that fails. */
export async function openAddress(address: string): Promise<void> {
  // The core's call is for pages alone; these leave as a link of the window does.
  if (/^mailto:/i.test(address)) {
    window.open(address, '_blank', 'noopener')
    return
  }
  const answer = await api.files.openExternal(address).catch((error: unknown) => {
    console.error('[links] an address could not be opened', error)
    return { ok: false as const, error: 'This address could not be opened.' }
  })
  if (!answer.ok) showNotice({ text: answer.error, icon: 'error' }, 9000)
}
