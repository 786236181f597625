// Adds an application to the sidebar: a known one, any address, or a program of this computer.
import { type FormEvent, useEffect, useState } from 'react'
import type { ConnectedAppDraft } from '../../../../shared/records/connectedApp.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { api } from '../api/index.ts'
import { keepSignIn } from '../catalogue/keepSignIn.ts'
import { PresetGrid } from '../catalogue/PresetGrid.tsx'
import { CONNECTED_APP_PRESETS } from '../catalogue/presets.ts'
import { Button } from '../kit/Button.tsx'
import { Dialog } from '../kit/Dialog.tsx'
import { TextField } from '../kit/Field.tsx'
import { selectKept, useKeptWords } from '../kit/keptWords.ts'
import { showNotice } from '../notice/notices.ts'
import { useConnectedAppStore } from '../stores/connectedApps.ts'
import { useVaultStore } from '../stores/vault.ts'
import styles from './AddConnectedAppDialog.module.css'

export interface AddConnectedAppDialogProps {
  onClose: () => void
  onAdded: (appId: string) => void
}

const keeper = {
  isUnlocked: () => api.vault.isUnlocked(),
  addEntry: useVaultStore.getState().addEntry,
  link: (appId: string, entryId: string) => useConnectedAppStore.getState().setVaultEntry(appId, entryId),
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : 'The app could not be added.')

export default function AddConnectedAppDialog({ onClose, onAdded }: AddConnectedAppDialogProps) {
  const [{ title, address }, setWords, forgetWords] = useKeptWords('connect an app', { title: '', address: '' })
  const [username, setUsername] = useState('')
  const [password, setPassword] = useState('')
  const [error, setError] = useState('')
  /** The preset that is being added, or "own". */
  const [busyId, setBusyId] = useState<string | null>(null)
  const busy = busyId !== null
  const apps = useConnectedAppStore((state) => state.apps)
  const hasVault = useVaultStore((state) => state.meta?.exists ?? false)
  useEffect(() => {
    const { meta, refreshMeta } = useVaultStore.getState()
    if (!meta) refreshMeta().catch((failure: unknown) => console.warn('[connected apps] the vault could not be asked', failure))
  }, [])
  const setTitle = (title: string) => setWords((before) => ({ ...before, title }))
  const setAddress = (address: string) => setWords((before) => ({ ...before, address }))

  const add = async (draft: ConnectedAppDraft, id = 'own') => {
    if (busy) return
    setBusyId(id)
    setError('')
    try {
      const app = await useConnectedAppStore.getState().create(draft)
      const problem = await keepSignIn({ appId: app.id, title: app.title, url: app.url, username, password }, keeper)
      if (problem) showNotice({ text: problem, icon: 'warning' }, 9000)
      forgetWords()
      onAdded(app.id)
    } catch (failure) {
      setError(messageOf(failure))
      setBusyId(null)
    }
  }
  const addAddress = (event: FormEvent) => {
    event.preventDefault()
    const url = toHttpUrl(address)
    if (!url) return setError('Enter a web address, such as mail.example.com.')
    void add({ title: title.trim() || url.hostname.replace(/^www\./, ''), url: url.href })
  }
  const addProgram = async () => {
    try {
      const chosen = await api.localApp.pick()
      if (chosen) await add({ kind: 'local', url: chosen.appPath, ...chosen })
    } catch (failure) {
      setError(messageOf(failure))
    }
  }
  return (
    <Dialog title="Connect an app" width={520} onClose={onClose} testId="add-connected-app">
      <p>It stays signed in on this device and is one click away from every desk.</p>
      <div className={styles.presets}>
        <PresetGrid
          presets={CONNECTED_APP_PRESETS}
          existingUrls={new Set(apps.map(({ url }) => url))}
          busyId={busyId}
          onAdd={({ id, title, url, icon, color }) => void add({ title, url, icon, color }, id)}
        />
      </div>
      <form className={styles.own} onSubmit={addAddress}>
        <TextField ref={selectKept} label="Web address" autoFocus value={address} onChange={setAddress} placeholder="mail.example.com" />
        <TextField label="Name" value={title} onChange={setTitle} placeholder="As you like" />
        {hasVault && (
          <>
            <TextField
              label="User name (optional)"
              autoComplete="off"
              value={username}
              onChange={setUsername}
              hint="Kept in your OmbrixVault."
            />
            <TextField label="Password (optional)" type="password" autoComplete="new-password" value={password} onChange={setPassword} />
          </>
        )}
        <div className={styles.end}>
          <p role="alert">{error}</p>
          <Button onClick={() => void addProgram()} disabled={busy}>
            A program of this computer…
          </Button>
          <Button tone="primary" type="submit" disabled={busy || !address.trim()}>
            Connect
          </Button>
        </div>
      </form>
    </Dialog>
  )
}
