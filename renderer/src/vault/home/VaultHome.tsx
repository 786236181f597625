import { useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { playDismissCue } from '../../lib/sound/sounds.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { ChangePasswordDialog } from './ChangePasswordDialog.tsx'
import { EntryList } from './EntryList.tsx'
import styles from './home.module.css'
import { UnlockMethodsCard } from './UnlockMethodsCard.tsx'

export function VaultHome() {
  const [changing, setChanging] = useState(false)
  const lock = () => {
    playDismissCue()
    void useVaultStore.getState().lock()
  }
  return (
    <div className={styles.page}>
      <PageHeader
        title="OmbrixVault"
        subtitle="Encrypted at rest with your master password. Stays on this device."
        actions={
          <>
            <Button
              tone="plain"
              data-tip="Change your master password — re-encrypts every entry under the new key"
              onClick={() => setChanging(true)}
            >
              Change password
            </Button>
            <Button icon="lock" data-tip="Lock vault (clears the master key from memory)" onClick={lock}>
              Lock
            </Button>
          </>
        }
      />
      <UnlockMethodsCard />
      <EntryList />
      {changing && <ChangePasswordDialog onClose={() => setChanging(false)} />}
    </div>
  )
}
