// Adds an application to the sidebar: a known one, any address, or a program of this computer.
import { type FormEvent, useState } from 'react'
import type { ConnectedAppDraft } from '../../../../shared/records/connectedApp.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { api } from '../api/index.ts'
import { CONNECTED_APP_PRESETS } from '../catalogue/presets.ts'
import { Button } from '../kit/Button.tsx'
import { Dialog } from '../kit/Dialog.tsx'
import { TextField } from '../kit/Field.tsx'
import { useConnectedAppStore } from '../stores/connectedApps.ts'
import styles from './AddConnectedAppDialog.module.css'
import { ConnectedAppIcon } from './ConnectedAppIcon.tsx'

export interface AddConnectedAppDialogProps {
  onClose: () => void
  onAdded: (appId: string) => void
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : 'The app could not be added.')

export default function AddConnectedAppDialog({ onClose, onAdded }: AddConnectedAppDialogProps) {
  const [title, setTitle] = useState('')
  const [address, setAddress] = useState('')
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)

  const add = async (draft: ConnectedAppDraft) => {
    if (busy) return
    setBusy(true)
    setError('')
    try {
      onAdded((await useConnectedAppStore.getState().create(draft)).id)
    } catch (failure) {
      setError(messageOf(failure))
      setBusy(false)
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
      <ul className={styles.presets}>
        {CONNECTED_APP_PRESETS.map((preset) => (
          <li key={preset.id}>
            <button
              type="button"
              disabled={busy}
              onClick={() => void add({ title: preset.title, url: preset.url, icon: preset.icon, color: preset.color })}
            >
              <ConnectedAppIcon app={{ ...preset, iconPngBase64: null }} size={28} glyphSize={16} />
              <span>{preset.title}</span>
            </button>
          </li>
        ))}
      </ul>
      <form className={styles.own} onSubmit={addAddress}>
        <TextField label="Web address" value={address} onChange={setAddress} placeholder="mail.example.com" />
        <TextField label="Name" value={title} onChange={setTitle} placeholder="As you like" />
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
