import { type FormEvent, useId, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { playConfirmCue } from '../../lib/sound/sounds.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { useAttempt } from '../useAttempt.ts'
import styles from './home.module.css'

export function ChangePasswordDialog({ onClose }: { onClose: () => void }) {
  const form = useId()
  const count = useVaultStore((state) => state.entries.length)
  const [current, setCurrent] = useState('')
  const [next, setNext] = useState('')
  const [again, setAgain] = useState('')
  const { busy, error, attempt } = useAttempt()
  const change = (event: FormEvent) => {
    event.preventDefault()
    void attempt(async () => {
      if (!current) return 'Enter your current master password.'
      if (next.length < 8) return 'New master password must be at least 8 characters.'
      if (next !== again) return "New passwords don't match."
      if (next === current) return 'The new password is the same as the current one.'
      const result = await useVaultStore.getState().changeMasterPassword(current, next)
      if (!result.ok) return result.error
      playConfirmCue()
      onClose()
    })
  }
  return (
    <Dialog
      title="Change master password"
      onClose={onClose}
      corner={<IconButton small icon="close" label="Close" onClick={onClose} />}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" type="submit" form={form} disabled={busy || !current || !next || !again}>
            {busy ? 'Re-encrypting…' : 'Change password'}
          </Button>
        </>
      }
    >
      <p>
        This re-encrypts {count === 1 ? 'your 1 entry' : `all ${count} entries`} under a new key. There is no recovery if you forget the new
        password.
      </p>
      <form id={form} className={styles.form} onSubmit={change}>
        <TextField label="Current password" type="password" autoComplete="off" value={current} onChange={setCurrent} />
        <TextField
          label="New password"
          type="password"
          autoComplete="new-password"
          placeholder="At least 8 characters"
          value={next}
          onChange={setNext}
        />
        <TextField label="Confirm new password" type="password" autoComplete="new-password" value={again} onChange={setAgain} />
        {error && (
          <p className={styles.bad} role="alert">
            {error}
          </p>
        )}
      </form>
    </Dialog>
  )
}
