// Connects a mailbox. The core tries the sign-in before it keeps anything.
import { type FormEvent, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { useMailStore } from '../store/mailStore.ts'
import styles from './account.module.css'
import { MAIL_PRESETS, type MailPreset, readZohoHost, ZOHO_NOTE, ZOHO_PLANS, ZOHO_REGIONS } from './presets.ts'

interface Props {
  onConnected(): void
  /** Where there is an account to go back to. */
  onCancel?: () => void
}

export function MailAccountSetup({ onConnected, onCancel }: Props) {
  const { account, testAccount, saveAccount } = useMailStore.getState()
  const [email, setEmail] = useState(account?.email || account?.user || '')
  const [password, setPassword] = useState('')
  const [server, setServer] = useState({ host: account?.host ?? '', port: account?.port ?? 993, secure: account?.secure ?? true })
  const [showServer, setShowServer] = useState(false)
  const [note, setNote] = useState('')
  const [state, setState] = useState<'idle' | 'testing' | 'saving'>('idle')
  const [error, setError] = useState<string | null>(null)
  const [works, setWorks] = useState(false)

  const edited =
    <T,>(set: (value: T) => void) =>
    (value: T) => {
      set(value)
      setWorks(false)
    }
  const changeServer = edited((part: Partial<typeof server>) => setServer({ ...server, ...part }))
  const isChosen = ({ host, recognises }: MailPreset) => recognises?.test(server.host) ?? host === server.host
  const zoho = readZohoHost(server.host)
  const user = email.trim()
  const host = server.host.trim()
  const ready = Boolean(user && password && host) && state === 'idle'
  const config = { ...server, host, user, email: user, password }

  function choose(preset: MailPreset) {
    if (preset.recognises && isChosen(preset)) return
    changeServer({ host: preset.host, port: preset.port, secure: preset.secure })
    setNote(preset.note)
  }
  async function run(step: 'testing' | 'saving') {
    setState(step)
    setError(null)
    const [work, otherwise] = step === 'testing' ? [testAccount, 'Connection failed.'] : [saveAccount, 'Could not connect.']
    const answer = await work(config).catch(() => ({ ok: false as const, error: otherwise }))
    setState('idle')
    if (!answer.ok) return setError(answer.error || otherwise)
    if (step === 'testing') setWorks(true)
    else onConnected()
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (ready) void run('saving')
  }

  return (
    <form noValidate className={styles.form} onSubmit={submit} data-testid="mail-setup">
      <header>
        <h1>Connect your email</h1>
        <p>Read your inbox here, next to your work. Plain IMAP, no Google or Microsoft sign-in required.</p>
      </header>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would frame them */}
      <div role="group" className={styles.presets} aria-label="Provider">
        {MAIL_PRESETS.map((preset) => (
          <button key={preset.label} type="button" aria-pressed={isChosen(preset)} onClick={() => choose(preset)}>
            {preset.label}
          </button>
        ))}
      </div>
      {zoho && (
        <>
          <Segmented
            label="Zoho account"
            value={zoho.plan}
            options={[...ZOHO_PLANS]}
            onChange={(plan) => changeServer({ host: `${plan}.${zoho.region}`, port: 993, secure: true })}
          />
          <Segmented
            label="Region: where you sign in to Zoho"
            value={zoho.region}
            options={[...ZOHO_REGIONS]}
            onChange={(region) => changeServer({ host: `${zoho.plan}.${region}`, port: 993, secure: true })}
          />
        </>
      )}
      {(zoho || note) && <p className={styles.note}>{zoho ? ZOHO_NOTE : note}</p>}
      <TextField label="Email address" type="email" autoComplete="email" value={email} onChange={edited(setEmail)} />
      <TextField
        label="Password"
        type="password"
        autoComplete="off"
        value={password}
        onChange={edited(setPassword)}
        placeholder="App password (recommended) or mailbox password"
        hint="Stored encrypted on this device with your OS keychain. It never leaves your machine."
      />
      <div>
        <Button
          tone="plain"
          small
          aria-expanded={showServer}
          iconEnd={showServer ? 'expand_less' : 'expand_more'}
          onClick={() => setShowServer(!showServer)}
        >
          IMAP server settings
        </Button>
        {!showServer && host && (
          <p className={styles.server}>
            Connecting to {host}:{server.port} {server.secure && 'over SSL'}
          </p>
        )}
      </div>
      {showServer && (
        <>
          <div className={styles.pair}>
            <TextField label="IMAP host" value={server.host} onChange={(value) => changeServer({ host: value })} />
            <TextField
              label="Port"
              type="number"
              min={1}
              max={65535}
              value={String(server.port)}
              onChange={(port) => changeServer({ port: Number(port) })}
            />
          </div>
          <Check
            label="Use SSL/TLS (port 993). Uncheck for STARTTLS on 143."
            checked={server.secure}
            onChange={(secure) => changeServer({ secure })}
          />
        </>
      )}
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      <footer>
        <Button tone="primary" type="submit" disabled={!ready}>
          {state === 'saving' ? 'Connecting…' : 'Connect'}
        </Button>
        <Button disabled={!ready} onClick={() => void run('testing')}>
          {state === 'testing' ? 'Testing…' : 'Test connection'}
        </Button>
        {works && (
          <span className={styles.works} role="status">
            Connection works
          </span>
        )}
        {onCancel && (
          <Button tone="plain" onClick={onCancel}>
            Cancel
          </Button>
        )}
      </footer>
    </form>
  )
}
