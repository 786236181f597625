// Links the calendars of an account, with an access the user has made at the provider.
import { useEffect, useState } from 'react'
import type { AccountProvider, ExternalAccount, ExternalCalendar } from '../../../../shared/records/calendar.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { spent } from '../../lib/kit/sendLine.ts'
import styles from './CalendarAccountsSettings.module.css'
import { providerName, type Settings } from './settings.ts'

interface SignInProps {
  accounts: readonly ExternalAccount[]
  calendars: readonly ExternalCalendar[]
  settings: Settings
}

export const SignIn = (props: SignInProps) => (
  <>
    <p>
      Signing in reads your whole calendar list through the provider’s API rather than one feed. It needs an OAuth client ID, which only you
      can create — Google and Microsoft issue those per account and an app cannot ship one on your behalf. Create a <b>Desktop app</b>{' '}
      client and allow the redirect <b>http://127.0.0.1</b> on any port.
    </p>
    <Provider provider="google" {...props} />
    <Provider provider="microsoft" {...props} />
  </>
)

function Provider({ provider, accounts, calendars, settings }: SignInProps & { provider: AccountProvider }) {
  const name = providerName(provider)
  const [clientId, setClientId] = useState('')
  const [saved, setSaved] = useState({ clientId: '', hasSecret: false })
  const [secret, setSecret] = useState('')
  const account = accounts.find((one) => one.provider === provider)
  const { busy, run } = settings
  const { getProviderConfig, setProviderConfig, connect, remoteCalendars, add } = api.externalCalendars

  useEffect(() => {
    let wanted = true
    getProviderConfig(provider).then(
      (config) => {
        if (!wanted) return
        setSaved(config)
        // What the user has typed meanwhile stays.
        setClientId((typed) => typed || config.clientId)
      },
      () => {},
    )
    return () => {
      wanted = false
    }
  }, [provider, getProviderConfig])

  const save = () =>
    run(async () => {
      const answer = await setProviderConfig(provider, clientId.trim(), secret.trim() || undefined)
      if (!answer.ok) return { error: answer.error }
      setSaved({ clientId: clientId.trim(), hasSecret: Boolean(clientId.trim()) && (saved.hasSecret || Boolean(secret.trim())) })
      setSecret(spent(secret, ''))
      return { ok: 'Saved.' }
    })
  const signIn = () =>
    run(async () => {
      const answer = await connect(provider)
      if (!answer.ok) return { error: answer.error || 'Sign-in did not complete.' }
      return { ok: `Signed in${answer.email ? ` as ${answer.email}` : ''}. Now add its calendars.` }
    })
  const addCalendars = (accountId: string) =>
    run(async () => {
      const answer = await remoteCalendars(accountId)
      if (!answer.ok) return { error: answer.error }
      const fresh = answer.calendars.filter(({ id }) => !calendars.some((one) => one.sourceRef === id && one.accountId === accountId))
      for (const { id, name: title, color } of fresh) await add({ provider, name: title, sourceRef: id, color, accountId })
      return { ok: fresh.length ? `Added ${fresh.length}.` : 'Every calendar on that account is already here.' }
    })
  return (
    <div className={styles.provider}>
      <h4>{name}</h4>
      <form
        className={styles.add}
        onSubmit={(event) => {
          event.preventDefault()
          void save()
        }}
      >
        <TextField
          aria-label={`${name} client ID`}
          placeholder={provider === 'google' ? '….apps.googleusercontent.com' : 'Application (client) ID'}
          autoComplete="off"
          spellCheck={false}
          value={clientId}
          onChange={setClientId}
        />
        <TextField
          aria-label={`${name} client secret`}
          type="password"
          autoComplete="off"
          placeholder={saved.hasSecret ? 'Client secret — stored (leave blank to keep)' : 'Client secret'}
          value={secret}
          onChange={setSecret}
        />
        <Button type="submit" disabled={busy}>
          Save
        </Button>
      </form>
      <small>
        A desktop client’s secret is required at the token endpoint and ships inside every copy of any desktop app — it is not confidential.
        The PKCE verifier is what protects the sign-in.
      </small>
      <div className={styles.account}>
        {account && (
          <>
            <span>Signed in{account.email && ` as ${account.email}`}</span>
            <Button small disabled={busy} onClick={() => void addCalendars(account.id)}>
              Add its calendars
            </Button>
          </>
        )}
        <Button
          small
          tone={account ? 'plain' : 'normal'}
          disabled={busy || !clientId.trim()}
          data-tip={clientId.trim() ? undefined : 'Save a client ID first'}
          onClick={() => void signIn()}
        >
          {account ? 'Sign in again' : `Sign in with ${name}`}
        </Button>
      </div>
    </div>
  )
}
