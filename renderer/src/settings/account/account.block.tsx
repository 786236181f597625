import { useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, SettingRow } from '../panel/pieces.tsx'

function AccountSettings() {
  const { account, signOut } = useAccountStore()
  const [leaving, setLeaving] = useState(false)
  if (!account) {
    return (
      <Group title="You are using OmbrixDesk locally without an account." testId="account">
        <Note>
          Everything you make is kept on this computer and works without one. Signing in, to share and to sync across devices, is not part
          of this version yet.
        </Note>
      </Group>
    )
  }
  const leave = async () => {
    setLeaving(true)
    await signOut().finally(() => setLeaving(false))
    await useCapabilitiesStore.getState().refresh()
  }
  return (
    <Group title="Account" testId="account">
      <SettingRow label={account.name || account.email} description={account.name ? account.email : undefined}>
        <Button disabled={leaving} onClick={() => void leave()}>
          {leaving ? 'Signing out…' : 'Sign out'}
        </Button>
      </SettingRow>
      <Note>Signing out keeps your work on this computer. Sync and sharing pause until you sign back in.</Note>
    </Group>
  )
}

export const block: SettingsBlock = { section: 'account', order: 10, component: AccountSettings }
