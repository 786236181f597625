// The vault for passwords and one-time codes: set up once, unlocked when needed.
import { useEffect, useState } from 'react'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { useVaultStore } from '../lib/stores/vault.ts'
import { SetUpVault } from './gate/SetUpVault.tsx'
import { UnlockVault } from './gate/UnlockVault.tsx'
import { VaultHome } from './home/VaultHome.tsx'
import styles from './VaultView.module.css'

export default function VaultView() {
  const { meta, unlocked } = useVaultStore()
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    useVaultStore
      .getState()
      .refreshMeta()
      .catch(() => setFailed(true))
  }, [])
  if (!meta)
    return (
      <div className={styles.waiting}>
        {failed ? (
          <p role="alert">The vault could not be read. What it keeps is unchanged; open it again in a moment.</p>
        ) : (
          <SymbolIcon name="lock" size={28} className={styles.pulse} />
        )}
      </div>
    )
  if (!meta.exists) return <SetUpVault />
  return unlocked ? <VaultHome /> : <UnlockVault />
}
