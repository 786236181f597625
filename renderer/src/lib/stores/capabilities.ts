// What the account service offers this account. Until it has said so, nothing beyond the ordinary.
import { isObject } from '../../../../shared/records/common.ts'
import { askAccountService } from '../cloud/accountService.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { useAccountStore } from './account.ts'

const flags = ['account_privacy', 'consent_enforced', 'account_export', 'account_archive', 'account_archive_email'] as const
type Flags = Record<(typeof flags)[number], boolean>

interface Capabilities extends Flags {
  emailVerified: boolean
  orgRole: string | null
  loadedAt: number | null
  refresh(): Promise<void>
}

const nothing = {
  emailVerified: true,
  orgRole: null,
  loadedAt: null,
  account_privacy: false,
  consent_enforced: false,
  account_export: false,
  account_archive: false,
  account_archive_email: false,
}

export const useCapabilitiesStore = createWindowStore<Capabilities>((set) => ({
  ...nothing,
  async refresh() {
    const { sessionToken } = useAccountStore.getState()
    if (!sessionToken) return set(nothing)
    const answer = await askAccountService(sessionToken, '/account/capabilities').catch(() => null)
    if (!isObject(answer) || useAccountStore.getState().sessionToken !== sessionToken) return
    const offered = Object.fromEntries(flags.map((flag) => [flag, answer[flag] === true])) as Flags
    const orgRole = typeof answer.orgRole === 'string' ? answer.orgRole : null
    set({ ...offered, orgRole, emailVerified: answer.emailVerified !== false, loadedAt: Date.now() })
  },
}))

useAccountStore.subscribe((state, before) => {
  if (before.sessionToken && !state.sessionToken) useCapabilitiesStore.setState(nothing)
})
