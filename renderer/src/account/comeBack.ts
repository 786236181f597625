// Whoever signed in without a line is signed in with the service as soon as it answers. The password stays in this window until then.
import { showNotice } from '../lib/notice/notices.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useSignInPromptStore } from '../lib/stores/signInPrompt.ts'

const TRY_EVERY_MS = 10_000

export async function comeBackOnline(email: string, password: string): Promise<void> {
  const { login } = useAccountStore.getState()
  const isWaiting = () => {
    const { offlineSession, sessionToken } = useAccountStore.getState()
    return offlineSession && !sessionToken
  }
  while (isWaiting()) {
    await new Promise<void>((done) => {
      const timer = setTimeout(goOn, TRY_EVERY_MS)
      function goOn() {
        clearTimeout(timer)
        removeEventListener('online', goOn)
        done()
      }
      addEventListener('online', goOn)
    })
    if (!isWaiting()) return
    const result = await login({ email, password })
    if (result.ok) return
    if (result.code === 'NETWORK' || result.code === 'SERVER') continue
    // A second factor, or another password by now.
    showNotice({
      text: 'The account service can be reached again. Sign in to send what you have written.',
      icon: 'cloud_upload',
      action: { label: 'Sign in', run: () => useSignInPromptStore.getState().requestOpen() },
    })
    return
  }
}
