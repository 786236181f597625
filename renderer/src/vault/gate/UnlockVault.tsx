import { useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { playConfirmCue } from '../../lib/sound/sounds.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { useAttempt } from '../useAttempt.ts'
import { Gate } from './Gate.tsx'
import styles from './gate.module.css'

export function UnlockVault() {
  const unlockMethods = useVaultStore((state) => state.unlockMethods)
  const methods = unlockMethods.filter(({ available, enrolled }) => available && enrolled)
  const [password, setPassword] = useState('')
  const { busy, error, attempt } = useAttempt()
  const unlock = (ask: () => ReturnType<ReturnType<typeof useVaultStore.getState>['unlockWith']>) =>
    attempt(async () => {
      const result = await ask()
      if (result.ok) playConfirmCue()
      else if (!('cancelled' in result)) return result.error
    })
  return (
    <Gate title="Unlock vault" onSubmit={() => password && unlock(() => useVaultStore.getState().unlock(password))}>
      {methods.map(({ id, label }) => (
        <Button
          key={id}
          tone="primary"
          icon={id === 'biometric' ? 'fingerprint' : 'key'}
          disabled={busy}
          onClick={() => unlock(() => useVaultStore.getState().unlockWith(id))}
        >
          Unlock with {label}
        </Button>
      ))}
      {methods.length > 0 && <span className={styles.or}>or password</span>}
      <TextField
        aria-label="Master password"
        type="password"
        autoComplete="off"
        placeholder="Master password"
        autoFocus
        value={password}
        onChange={setPassword}
        error={error}
      />
      <Button tone={methods.length ? 'normal' : 'primary'} type="submit" disabled={busy || !password}>
        {busy ? 'Unlocking…' : 'Unlock'}
      </Button>
    </Gate>
  )
}
