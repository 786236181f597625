// Which entry of the vault signs in to a connected application.
import { type FormEvent, type RefObject, useEffect, useState } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Switch } from '../../lib/kit/Check.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { useAttempt } from '../useAttempt.ts'
import styles from './signIn.module.css'

interface MenuProps {
  app: ConnectedApp
  anchor: RefObject<Element | null>
  onClose: () => void
}

export function ConnectedAppAutofillMenu({ app, anchor, onClose }: MenuProps) {
  const { unlocked, entries } = useVaultStore()
  const { update, setVaultEntry } = useConnectedAppStore.getState()
  const [adding, setAdding] = useState(false)
  useEffect(() => {
    void useVaultStore
      .getState()
      .refreshMeta()
      .catch(() => {})
  }, [])
  const bind = async (entryId: string | null) => {
    await setVaultEntry(app.id, entryId)
    onClose()
  }
  const bound = entries.find(({ id }) => id === app.vaultEntryId)
  const others = entries.filter((entry) => entry !== bound)
  return (
    <Popover anchor={anchor} align="end" label="Auto-fill" className={styles.menu} onClose={onClose}>
      <header>
        <h2>Auto-fill</h2>
        {app.vaultEntryId && (
          <span data-tip="Toggle auto-fill for this app">
            <Switch
              label={app.autofillEnabled ? 'enabled' : 'disabled'}
              checked={app.autofillEnabled}
              onChange={(autofillEnabled) => void update(app.id, { autofillEnabled })}
            />
          </span>
        )}
      </header>
      {!unlocked && <p>OmbrixVault is locked. Open the OmbrixVault from the sidebar and unlock it to bind credentials here.</p>}
      {unlocked && adding && <NewSignIn app={app} onCancel={() => setAdding(false)} onSaved={bind} />}
      {unlocked && !adding && (
        <>
          <div className={styles.entries}>
            {bound && (
              <div className={styles.bound}>
                <SymbolIcon name="key" size={16} />
                <span>
                  <b>{bound.title}</b>
                  {bound.username && <code>{bound.username}</code>}
                </span>
                <Button small tone="plain" onClick={() => void bind(null)}>
                  Unlink
                </Button>
              </div>
            )}
            {others.map(({ id, title, username }) => (
              <Row key={id} label={title} detail={username} onClick={() => void bind(id)} />
            ))}
            {!entries.length && <p>No vault entries yet.</p>}
          </div>
          <button type="button" className={styles.add} onClick={() => setAdding(true)}>
            Save new credentials
          </button>
        </>
      )}
    </Popover>
  )
}

function NewSignIn({ app, onCancel, onSaved }: { app: ConnectedApp; onCancel: () => void; onSaved: (entryId: string) => Promise<void> }) {
  const [username, setUsername] = useState('')
  const [password, setPassword] = useState('')
  const { busy, error, attempt } = useAttempt()
  const save = (event: FormEvent) => {
    event.preventDefault()
    void attempt(async () => {
      const entry = await useVaultStore.getState().addEntry({ title: app.title, url: app.url, username, secret: { password } })
      if (!entry) return 'The vault is locked. Unlock it and try again.'
      await onSaved(entry.id)
    })
  }
  return (
    <form className={styles.form} onSubmit={save}>
      <input
        type="text"
        className="zv-field"
        aria-label="Username or email"
        placeholder="username or email"
        autoComplete="off"
        // biome-ignore lint/a11y/noAutofocus: the form was asked for to type into it
        autoFocus
        value={username}
        onChange={(event) => setUsername(event.target.value)}
      />
      <input
        type="password"
        className="zv-field"
        aria-label="Password"
        placeholder="password"
        autoComplete="new-password"
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
      {error && <p role="alert">{error}</p>}
      <div>
        <Button small tone="plain" onClick={onCancel}>
          cancel
        </Button>
        <Button small tone="primary" type="submit" disabled={busy || !username || !password}>
          {busy ? 'saving…' : 'save + bind'}
        </Button>
      </div>
    </form>
  )
}
