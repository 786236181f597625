import type { UnlockMethodInfo } from '../../../../shared/records/vault.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { useAttempt } from '../useAttempt.ts'
import styles from './home.module.css'

export function UnlockMethodsCard() {
  const { unlockMethods, enrollUnlockMethod, forgetUnlockMethod } = useVaultStore()
  const { busy, error, attempt } = useAttempt()
  if (!unlockMethods.length) return null
  const change = ({ id, enrolled }: UnlockMethodInfo) =>
    attempt(async () => {
      const result = await (enrolled ? forgetUnlockMethod(id) : enrollUnlockMethod(id))
      if (!result.ok) return result.error
    })
  return (
    <section className={styles.methods} aria-label="Faster ways to unlock">
      <h2>Faster ways to unlock</h2>
      <p>Your master password is always a way in. These are shortcuts past typing it.</p>
      {unlockMethods.map((method) => (
        <div key={method.id} className={styles.method}>
          <SymbolIcon name={method.id === 'biometric' ? 'fingerprint' : 'key'} size={18} className={styles.key} />
          <div>
            <b>{method.label}</b>
            <p>{method.available ? method.detail : method.unavailableReason}</p>
          </div>
          <Button disabled={busy || !method.available} onClick={() => change(method)}>
            {method.enrolled ? 'Turn off' : 'Set up'}
          </Button>
        </div>
      ))}
      {error && (
        <p className={styles.bad} role="alert">
          {error}
        </p>
      )}
    </section>
  )
}
