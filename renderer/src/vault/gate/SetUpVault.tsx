import { useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { playConfirmCue } from '../../lib/sound/sounds.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { useAttempt } from '../useAttempt.ts'
import { Gate } from './Gate.tsx'

const TEXT =
  'Your credentials are encrypted with this master password using AES-256-GCM, derived via PBKDF2-SHA256 (600k iterations). ' +
  'The password is never stored — if you lose it, the vault is unrecoverable.'

export function SetUpVault() {
  const [password, setPassword] = useState('')
  const [again, setAgain] = useState('')
  const { busy, error, attempt } = useAttempt()
  const create = () =>
    attempt(async () => {
      if (!password || !again) return
      if (password.length < 8) return 'Master password must be at least 8 characters.'
      if (password !== again) return "Passwords don't match."
      const result = await useVaultStore.getState().createWithMaster(password)
      if (!result.ok) return result.error
      playConfirmCue()
    })
  return (
    <Gate
      title="Set up your vault"
      text={TEXT}
      note="Tip: use a passphrase you can remember without writing down. No recovery exists."
      onSubmit={create}
    >
      <TextField
        label="Master password"
        type="password"
        autoComplete="new-password"
        placeholder="At least 8 characters"
        autoFocus
        value={password}
        onChange={setPassword}
      />
      <TextField label="Confirm" type="password" autoComplete="new-password" value={again} onChange={setAgain} error={error} />
      <Button tone="primary" type="submit" disabled={busy || !password || !again}>
        {busy ? 'Creating…' : 'Create vault'}
      </Button>
    </Gate>
  )
}
