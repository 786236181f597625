// The panel's choices belong to whoever is signed in.
import { useAccountStore } from './account.ts'
import { useFilesPanelStore } from './filesPanel.ts'

export function followAccountInFilesPanel() {
  const follow = () => {
    const { account, sessionToken } = useAccountStore.getState()
    useFilesPanelStore.getState().switchAccount(account?.id ?? null, sessionToken)
  }
  follow()
  useAccountStore.subscribe(follow)
}
