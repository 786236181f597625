// Closing the account. It is archived for a year, and nothing on this computer changes.
import { useEffect, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { type ClosedAccount, closeAccount, requestCloseCode, supportAddress } from '../../lib/cloud/account.ts'
import { formatLongDay } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Buttons, Group, Note } from '../panel/pieces.tsx'
import styles from './Account.module.css'

const support = supportAddress ?? 'the people who run your account service'
const NOTHING = { confirm: '', password: '', emailCode: '', totp: '' }

const List = ({ title, entries }: { title: string; entries: readonly string[] }) =>
  entries.length > 0 && (
    <>
      <Note>{title}</Note>
      <ul className={styles.list}>
        {entries.map((entry) => (
          <li key={entry}>{entry}</li>
        ))}
      </ul>
    </>
  )

function Closed({ closed }: { closed: ClosedAccount }) {
  const until = formatLongDay(closed.eraseAt)
  return (
    <Group title="Your account is closed and archived." testId="account-closed">
      <Note>
        You can restore it until {until}: sign in again with this address and choose Restore account, or write to {support}. After that date
        it is erased for good.
      </Note>
      <List title="What a restore cannot bring back:" entries={closed.notRestorable} />
      <List title="What we hold while it is closed:" entries={closed.held} />
      <Note>Your work saved on this computer was not touched. Sign in or create a new account to sync it again.</Note>
    </Group>
  )
}

function CloseForm({ token, onClosed, onCancel }: { token: string; onClosed: (closed: ClosedAccount) => void; onCancel: () => void }) {
  const canMail = useCapabilitiesStore((state) => state.account_archive_email)
  const [fields, setFields] = useState(NOTHING)
  const [byMail, setByMail] = useState(false)
  const [hasMailed, setMailed] = useState(false)
  const [needsTotp, setNeedsTotp] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  const form = useRef<HTMLFormElement>(null)
  // It unfolds below the edge of the panel.
  useEffect(() => {
    form.current?.scrollIntoView({ block: 'start' })
  }, [])
  const change = (part: Partial<typeof NOTHING>) => setFields((now) => ({ ...now, ...part }))
  const proof = byMail ? /^\d{6}$/.test(fields.emailCode.trim()) : fields.password !== ''
  const isReady = fields.confirm.trim() === 'CLOSE' && proof && (!needsTotp || fields.totp.trim() !== '')

  const mailCode = async () => {
    setError(null)
    const answer = await requestCloseCode(token)
    if (answer.ok) setMailed(true)
    else setError(answer.message || 'The code could not be sent.')
  }
  const close = async () => {
    setBusy(true)
    setError(null)
    // The service ends the session before it answers.
    useAccountStore.setState({ ended: 'with the account' })
    const answer = await closeAccount(token, {
      ...(byMail ? { emailCode: fields.emailCode.trim() } : { password: fields.password }),
      ...(needsTotp ? { totp: fields.totp.trim() } : {}),
    }).finally(() => setBusy(false))
    if (answer.ok) return onClosed(answer)
    useAccountStore.setState({ ended: null })
    if (answer.error === 'totp_required' || answer.error === 'bad_totp') setNeedsTotp(true)
    if (answer.error === 'reauth_required' && canMail && !fields.password) setByMail(true)
    setError(answer.message)
  }
  return (
    <form
      ref={form}
      className={styles.panel}
      onSubmit={(event) => {
        event.preventDefault()
        if (isReady && !isBusy) void close()
      }}
    >
      <Note>
        Closing signs you out everywhere and archives your account and what the server holds for it: your synced workspace, documents and
        files, shares, chat history, usage data and crash reports. While it is closed nobody can use it and nothing reads it. You can
        restore it for 12 months, then it is erased. Work saved on this computer is not touched.
      </Note>
      <Note>
        A restore cannot bring back shared links (they stay revoked), organisations or shared documents passed to another member so their
        work was kept, or anything someone else deleted meanwhile. You will see what applies to you when it is done. Save a copy of your
        data above first if you want one.
      </Note>
      <TextField
        label="Type CLOSE to confirm"
        autoComplete="off"
        spellCheck={false}
        className={styles.field}
        value={fields.confirm}
        onChange={(confirm) => change({ confirm })}
      />
      {byMail ? (
        <>
          <Buttons>
            <Button onClick={() => void mailCode()}>{hasMailed ? 'Send the code again' : 'Email me a code'}</Button>
          </Buttons>
          <TextField
            label="6-digit code from the email"
            inputMode="numeric"
            autoComplete="one-time-code"
            className={styles.field}
            value={fields.emailCode}
            onChange={(emailCode) => change({ emailCode })}
          />
        </>
      ) : (
        <TextField
          label="Your password"
          type="password"
          autoComplete="current-password"
          className={styles.field}
          value={fields.password}
          onChange={(password) => change({ password })}
        />
      )}
      {!byMail && canMail && (
        <Buttons>
          <Button tone="plain" onClick={() => setByMail(true)}>
            No password? Use a code sent by email
          </Button>
        </Buttons>
      )}
      {needsTotp && (
        <TextField
          label="Code from your authenticator, or a recovery code"
          className={styles.field}
          value={fields.totp}
          onChange={(totp) => change({ totp })}
        />
      )}
      {error && <Note tone="bad">{error}</Note>}
      <Buttons>
        <Button onClick={onCancel}>Cancel</Button>
        <Button type="submit" tone="danger" disabled={!isReady || isBusy}>
          {isBusy ? 'Closing…' : 'Close my account'}
        </Button>
      </Buttons>
    </form>
  )
}

function ClosingSettings() {
  const sessionToken = useAccountStore((state) => state.sessionToken)
  const canClose = useCapabilitiesStore((state) => state.account_archive)
  const [isOpen, setOpen] = useState(false)
  const [closed, setClosed] = useState<ClosedAccount | null>(null)
  if (closed) return <Closed closed={closed} />
  if (!sessionToken) return null
  if (!canClose) {
    return (
      <Group title="Closing your account">
        <Note>Closing your account from here comes with the next server update. To have it closed, write to {support}.</Note>
      </Group>
    )
  }
  const finish = async (answer: ClosedAccount) => {
    setClosed(answer)
    await api.account.clearSession().catch(() => {})
    useAccountStore.setState({ sessionToken: null, account: null, ended: 'with the account' })
    await useCapabilitiesStore.getState().refresh()
  }
  return (
    <Group title="Closing your account" testId="account-closing">
      {isOpen ? (
        <CloseForm token={sessionToken} onClosed={(answer) => void finish(answer)} onCancel={() => setOpen(false)} />
      ) : (
        <Button tone="plain" className={styles.danger} onClick={() => setOpen(true)}>
          Close and archive my account
        </Button>
      )}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'account', order: 30, component: ClosingSettings }
