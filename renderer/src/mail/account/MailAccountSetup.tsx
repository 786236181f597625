// Connects a mailbox. The core tries the sign-in before it keeps anything.
import { type FormEvent, useEffect, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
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
  const [kept, keep, forget] = useKeptWords(
    'mail account',
    {
      ...{ email: account?.email || account?.user || '', name: account?.name ?? '', password: '' },
      login: account && account.user !== account.email ? account.user : '',
      sending: { host: account?.sendingHost ?? '', port: account?.sendingPort || 465 },
      server: { host: account?.host ?? '', port: account?.port ?? 993, secure: account?.secure ?? true },
    },
    { isSecret: true },
  )
  const [email, setEmail] = useState(kept.email)
  const [name, setName] = useState(kept.name)
  /** Most providers take the address; some have a name of their own to sign in with. */
  const [login, setLogin] = useState(kept.login)
  const [sending, setSending] = useState(kept.sending)
  const [password, setPassword] = useState(kept.password)
  const [server, setServer] = useState(kept.server)
  // Whoever changes the address has to see what else belongs to the old one.
  const [showServer, setShowServer] = useState(Boolean(kept.login || kept.sending.host))
  const [note, setNote] = useState('')
  const [state, setState] = useState<'idle' | 'testing' | 'saving'>('idle')
  const [error, setError] = useState<string | null>(null)
  const [works, setWorks] = useState(false)
  // Whoever looks up a password or a server elsewhere finds the rest again.
  useEffect(() => keep({ email, name, password, login, sending, server }), [keep, email, name, password, login, sending, server])

  const edited =
    <T,>(set: (value: T) => void) =>
    (value: T) => {
      set(value)
      setWorks(false)
    }
  const changeServer = edited((part: Partial<typeof server>) => setServer({ ...server, ...part }))
  const isChosen = ({ host, recognises }: MailPreset) => recognises?.test(server.host) ?? host === server.host
  const zoho = readZohoHost(server.host)
  const address = email.trim()
  const host = server.host.trim()
  const busy = state !== 'idle'
  const sendingHost = sending.host.trim()
  const config = {
    ...{ ...server, host, user: login.trim() || address, email: address, name: name.trim(), password },
    ...{ sendingHost, sendingPort: sendingHost ? sending.port : 0 },
  }
  const missing = () => {
    if (!address) return 'Type your email address.'
    if (!password) return 'Type your password.'
    return host ? null : 'Choose your provider above, or type the name of your mail server in “IMAP host”.'
  }

  function choose(preset: MailPreset) {
    if (preset.recognises && isChosen(preset)) return
    changeServer({ host: preset.host, port: preset.port, secure: preset.secure })
    setNote(preset.note)
  }
  async function run(step: 'testing' | 'saving') {
    const why = missing()
    if (why) {
      setError(why)
      if (!host) setShowServer(true)
      return
    }
    setState(step)
    setError(null)
    const [work, otherwise] = step === 'testing' ? [testAccount, 'Connection failed.'] : [saveAccount, 'Could not connect.']
    const answer = await work(config).catch(() => ({ ok: false as const, error: otherwise }))
    setState('idle')
    if (!answer.ok) return setError(answer.error || otherwise)
    if (step === 'testing') return setWorks(true)
    forget()
    onConnected()
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!busy) void run('saving')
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
      <TextField label="Your name" autoComplete="name" placeholder="As others read it" value={name} onChange={setName} />
      <TextField
        label="Password"
        type="password"
        autoComplete="off"
        value={password}
        onChange={edited(setPassword)}
        placeholder="App password (recommended) or mailbox password"
        hint="Stored encrypted on this device with your OS keychain. It never leaves your machine."
      />
      <div className={styles.more}>
        <Button
          tone="plain"
          small
          aria-expanded={showServer}
          iconEnd={showServer ? 'expand_less' : 'expand_more'}
          onClick={() => setShowServer(!showServer)}
        >
          Server settings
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
          <TextField
            label="User name"
            autoComplete="username"
            placeholder="The email address"
            hint="Only when you sign in with something else."
            value={login}
            onChange={edited(setLogin)}
          />
          <div className={styles.pair}>
            <TextField
              label="Sending server (SMTP)"
              placeholder="Found by itself"
              value={sending.host}
              onChange={(value) => setSending({ ...sending, host: value })}
            />
            <TextField
              label="Port"
              type="number"
              min={1}
              max={65535}
              value={String(sending.port)}
              onChange={(port) => setSending({ ...sending, port: Number(port) })}
            />
          </div>
        </>
      )}
      {error && (
        <p ref={(line) => line?.scrollIntoView({ block: 'nearest' })} className={styles.error} role="alert">
          {error}
        </p>
      )}
      <footer>
        <Button tone="primary" type="submit" disabled={busy}>
          {state === 'saving' ? 'Connecting…' : 'Connect'}
        </Button>
        <Button disabled={busy} onClick={() => void run('testing')}>
          {state === 'testing' ? 'Testing…' : 'Test connection'}
        </Button>
        {works && (
          <span className={styles.works} role="status">
            Connection works
          </span>
        )}
        {onCancel && (
          <Button
            tone="plain"
            onClick={() => {
              forget()
              onCancel()
            }}
          >
            Cancel
          </Button>
        )}
      </footer>
    </form>
  )
}
