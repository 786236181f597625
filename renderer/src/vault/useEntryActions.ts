// What can be taken out of an entry. Its secret is fetched when first needed and let go of with the row that shows it.
import { useEffect, useRef, useState } from 'react'
import type { VaultEntry, VaultSecret } from '../../../shared/records/vault.ts'
import { useVaultStore } from '../lib/stores/vault.ts'
import { copySecret } from './copySecret.ts'
import { oneTimeCode, secondsLeft } from './oneTimeCode.ts'

const SECOND = 1000

export function useEntryActions({ id, username, ciphertext }: VaultEntry) {
  const known = useRef<{ ciphertext: string; secret: VaultSecret } | null>(null)
  const [note, setNote] = useState('')
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  function tell(text: string, seconds: number) {
    clearTimeout(timer.current)
    setNote(text)
    timer.current = setTimeout(setNote, seconds * SECOND, '')
  }
  async function secret(): Promise<VaultSecret | null> {
    if (known.current?.ciphertext === ciphertext) return known.current.secret
    const found = await useVaultStore.getState().reveal(id)
    if (found) known.current = { ciphertext, secret: found }
    // A vault that was locked elsewhere shows it: this row is gone then.
    else tell('This entry could not be opened', 3)
    return found
  }
  async function copy(text: string, seconds: number, said: string, shown: number) {
    try {
      await copySecret(text, seconds)
      tell(said, shown)
    } catch {
      tell('Could not copy', 3)
    }
  }
  return {
    note,
    secret,
    copyUsername: () => copy(username ?? '', 60, 'Username copied', 2),
    async copyPassword() {
      const found = await secret()
      if (found?.password) await copy(found.password, 30, 'Password copied · clears in 30s', 2.5)
      else if (found) tell('No password is kept here', 2.5)
    },
    async copyCode() {
      const found = await secret()
      if (!found) return
      if (!found.totp) return tell('No TOTP secret is kept here', 2.5)
      const now = Date.now()
      const code = await oneTimeCode(found.totp, now)
      if (code) await copy(code, 30, `Code ${code} copied · ${secondsLeft(now)}s left`, 3)
      else tell('Invalid TOTP secret', 2)
    },
  }
}
