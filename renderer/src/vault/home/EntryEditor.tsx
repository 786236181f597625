// A new entry, or one that is changed.
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import type { VaultEntry, VaultSecret } from '../../../../shared/records/vault.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { Field, TextArea, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { playConfirmCue } from '../../lib/sound/sounds.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { cleanCodeSecret, isCodeSecret } from '../oneTimeCode.ts'
import { useAttempt } from '../useAttempt.ts'
import styles from './home.module.css'

const NOTHING = { title: '', url: '', username: '', password: '', totp: '', notes: '' }
/**
 * The fields that were changed when one went to another screen, by their entry; a new one has none. They go with the lock. The others may
 * have got another password meanwhile.
 */
const left = new Map<string | undefined, Partial<typeof NOTHING>>()
useVaultStore.subscribe(({ unlocked }) => {
  if (!unlocked) left.clear()
})

interface EntryEditorProps {
  edited?: { entry: VaultEntry; secret: VaultSecret }
  /** With the new secret when an entry was changed. */
  onClose: (changed?: VaultSecret) => void
}

export function EntryEditor({ edited, onClose }: EntryEditorProps) {
  const form = useId()
  const id = edited?.entry.id
  const [stored] = useState(() => {
    const { title = '', url, username } = edited?.entry ?? {}
    return { ...NOTHING, ...edited?.secret, title, url: url ?? '', username: username ?? '' }
  })
  const [given] = useState(() => ({ ...stored, ...left.get(id) }))
  const [title, setTitle] = useState(given.title)
  const [url, setUrl] = useState(given.url)
  const [username, setUsername] = useState(given.username)
  const [password, setPassword] = useState(given.password)
  const [totp, setTotp] = useState(given.totp)
  const [notes, setNotes] = useState(given.notes)
  const [shown, setShown] = useState(false)
  const { busy, error, attempt } = useAttempt()

  const save = () =>
    attempt(async () => {
      const name = title.trim()
      if (!name) return 'A title is required.'
      if (totp.trim() && !isCodeSecret(totp))
        return 'TOTP secret should be base32 (A-Z, 2-7), 16+ characters. Paste from your authenticator setup.'
      const secret: VaultSecret = {
        ...(password && { password }),
        ...(totp.trim() && { totp: cleanCodeSecret(totp) }),
        ...(notes.trim() && { notes: notes.trim() }),
      }
      const plain = { title: name, url: url.trim(), username: username.trim() }
      const { addEntry, updateEntry } = useVaultStore.getState()
      const saved = edited
        ? await updateEntry(edited.entry.id, { title: name, url: plain.url || null, username: plain.username || null, secret })
        : await addEntry({ ...plain, secret })
      if (!saved) {
        // This dialog goes with the vault that another window has locked.
        showNotice({ text: `"${name}" was not saved, because the vault is locked.`, icon: 'warning' })
        return 'The vault is locked. Unlock it and try again.'
      }
      playConfirmCue()
      isDone.current = true
      onClose(secret)
    })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void save()
  }
  const typed = { title, url, username, password, totp, notes }
  const changed = Object.entries(typed).filter(([name, value]) => value !== stored[name as keyof typeof typed])
  const isChanged = changed.length > 0
  const isDone = useRef(false)
  const latest = useRef<Partial<typeof NOTHING>>(null)
  latest.current = isChanged ? Object.fromEntries(changed) : null
  useEffect(
    () => () => {
      // Otherwise it was saved or called off here, or has gone with the lock.
      if (latest.current && !isDone.current && useVaultStore.getState().unlocked) left.set(id, latest.current)
      else left.delete(id)
    },
    [id],
  )
  // A password that was just set somewhere may be written nowhere else.
  const close = async () => {
    const question = { title: 'Discard what you typed?', confirmLabel: 'Discard', danger: true, cancelIsDefault: true }
    if (isChanged && !(await askToConfirm(question))) return
    isDone.current = true
    onClose()
  }
  return (
    <Dialog
      title={edited ? 'Edit entry' : 'New entry'}
      width={520}
      onClose={close}
      corner={<IconButton small icon="close" label="Close" onClick={close} />}
      actions={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button tone="primary" type="submit" form={form} disabled={busy || !title.trim()}>
            {busy ? 'Encrypting…' : 'Save'}
          </Button>
        </>
      }
    >
      <form id={form} className={styles.form} onSubmit={submit} autoComplete="off">
        <TextField label="Title" value={title} onChange={setTitle} />
        <TextField label="URL (optional)" placeholder="https://…" value={url} onChange={setUrl} />
        <TextField label="Username / email" value={username} onChange={setUsername} />
        <Field label="Password">
          {(ids) => (
            <div className={styles.hidden}>
              <input
                {...ids}
                type={shown ? 'text' : 'password'}
                className="zv-field"
                autoComplete="new-password"
                spellCheck={false}
                value={password}
                onChange={(event) => setPassword(event.target.value)}
              />
              <IconButton
                small
                icon={shown ? 'visibility_off' : 'visibility'}
                label={shown ? 'Hide password' : 'Show password'}
                onClick={() => setShown(!shown)}
              />
            </div>
          )}
        </Field>
        <TextField
          label="TOTP secret (optional)"
          className={styles.mono}
          placeholder="JBSW Y3DP EHPK 3PXP (base32)"
          spellCheck={false}
          value={totp}
          onChange={setTotp}
        />
        <TextArea label="Notes (optional)" rows={2} value={notes} onChange={setNotes} />
        {error && (
          <p className={styles.bad} role="alert">
            {error}
          </p>
        )}
      </form>
    </Dialog>
  )
}
