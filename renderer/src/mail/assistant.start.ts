// What the assistant can do in Mail: see which message is open, and prepare a draft.
import { api } from '../lib/api/index.ts'
import { provideAssistantHands } from '../lib/services/assistantHands.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

const mailStore = async () => (await import('./store/mailStore.ts')).useMailStore.getState()

export function offerMailToAssistant(): void {
  provideAssistantHands({
    hasMailbox: async () => (await api.mail.getAccount()).configured,
    openMail: async () => (await mailStore()).openUid,
    async refreshMail() {
      const { loadedAccount, refresh } = await mailStore()
      if (loadedAccount) await refresh()
    },
    async composeMail({ to, subject, body }) {
      const { loadedAccount, loadAccount } = await mailStore()
      // It may bring back a mail that was being written before a restart.
      if (!loadedAccount) await loadAccount()
      const { composing, startCompose } = await mailStore()
      useViewStore.getState().goMail()
      if (composing) return false
      startCompose({ to, subject, text: body, aiDrafted: true })
      return true
    },
  })
}
