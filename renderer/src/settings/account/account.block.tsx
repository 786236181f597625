import { useState } from 'react'
import { askToVerify } from '../../account/index.ts'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { accountName } from '../../lib/services/personName.ts'
import { type CloudAccount, useAccountStore } from '../../lib/stores/account.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { askForWorkspace, useOtherOwner } from '../../sync/index.ts'
import { closeSettings } from '../panel/panelStore.ts'
import { Buttons, Group, Note, SettingRow } from '../panel/pieces.tsx'
import styles from './Account.module.css'
import { TwoFactor } from './TwoFactor.tsx'

const MOST_NAME_LENGTH = 40
const SAVED_SHOWS_MS = 1600

function SignedOut() {
  const { sessionToken, signOut, offlineSession, cachedEmail } = useAccountStore()
  const requestOpen = useSignInPromptStore((state) => state.requestOpen)
  if (sessionToken) {
    return (
      <Group title="Account" testId="account">
        <Note>You are signed in, but the account service cannot be reached just now. Your work is kept on this computer.</Note>
        <Buttons>
          <Button onClick={() => void signOut()}>Sign out</Button>
        </Buttons>
      </Group>
    )
  }
  if (offlineSession) {
    return (
      <Group title="Account" testId="account">
        <Note>
          You signed in as {cachedEmail} without a connection. What you write is kept on this computer, and sent as soon as the account
          service answers.
        </Note>
        <Buttons>
          <Button data-testid="account-sign-in" onClick={requestOpen}>
            Sign in now
          </Button>
        </Buttons>
      </Group>
    )
  }
  return (
    <Group title="You are using OmbrixDesk locally without an account." testId="account">
      <Note>Sign in to sync shared folders and tasks across your devices. Everything you make stays on this computer as well.</Note>
      <Buttons>
        <Button tone="primary" data-testid="account-sign-in" onClick={requestOpen}>
          Sign in or create account
        </Button>
      </Buttons>
    </Group>
  )
}

function NameFields({ account }: { account: CloudAccount }) {
  const updateName = useAccountStore((state) => state.updateName)
  const [typed, setTyped] = useKeptWords<{ firstName?: string; lastName?: string }>(`name of ${account.id}`, {})
  const { firstName, lastName } = { firstName: account.firstName ?? '', lastName: account.lastName ?? '', ...typed }
  const [state, setState] = useState<'idle' | 'saving' | 'saved' | 'failed'>('idle')
  const isChanged = firstName.trim() !== (account.firstName ?? '') || lastName.trim() !== (account.lastName ?? '')
  const save = async () => {
    setState('saving')
    const isKept = await updateName({ firstName: firstName.trim() || null, lastName: lastName.trim() || null })
    setState(isKept ? 'saved' : 'failed')
    if (!isKept) return
    setTyped((now) => (now === typed ? {} : now))
    setTimeout(setState, SAVED_SHOWS_MS, 'idle')
  }
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        if (isChanged && state !== 'saving') void save()
      }}
    >
      <div className={styles.names}>
        <TextField
          label="Your name"
          placeholder="First name"
          maxLength={MOST_NAME_LENGTH}
          value={firstName}
          onChange={(text) => setTyped({ ...typed, firstName: text })}
          data-testid="account-first-name"
        />
        <TextField
          aria-label="Last name"
          placeholder="Last name"
          maxLength={MOST_NAME_LENGTH}
          value={lastName}
          onChange={(text) => setTyped({ ...typed, lastName: text })}
          data-testid="account-last-name"
        />
        <Button type="submit" disabled={!isChanged || state === 'saving'}>
          {state === 'saving' ? 'Saving…' : state === 'saved' ? 'Saved' : 'Save'}
        </Button>
      </div>
      <Note>This is how you appear in mentions, chat, meeting invites and to your team.</Note>
      {state === 'failed' && <Note tone="bad">Your name could not be saved. Check your connection and try again.</Note>}
    </form>
  )
}

function AccountSettings() {
  const { account, sessionToken, signOut, anonymousAllowed } = useAccountStore()
  const otherOwner = useOtherOwner((state) => state.otherOwner)
  const [leaving, setLeaving] = useState(false)
  if (!account || !sessionToken) return <SignedOut />
  const leave = async () => {
    setLeaving(true)
    await signOut().finally(() => setLeaving(false))
    // Signing in again covers the window.
    if (!anonymousAllowed) closeSettings()
    await useCapabilitiesStore.getState().refresh()
  }
  const name = accountName(account)
  return (
    <Group title="Account" testId="account">
      <SettingRow
        label={
          <span className={styles.person}>
            <Avatar name={name} colour={colourOfPerson(account.handle || name)} named={false} />
            <span>
              {name}
              <Note>{account.email}</Note>
            </span>
          </span>
        }
      >
        <Button disabled={leaving} onClick={() => void leave()}>
          {leaving ? 'Signing out…' : 'Sign out'}
        </Button>
      </SettingRow>
      {account.emailVerified === false && (
        <SettingRow label="Your email is not confirmed yet." description="Others can find and invite you once it is.">
          <Button onClick={askToVerify}>Enter the code</Button>
        </SettingRow>
      )}
      {otherOwner && (
        <SettingRow
          label="This workspace is not synced with your account."
          description={`It was synced with ${otherOwner} and stays on this computer.`}
        >
          <Button onClick={() => void askForWorkspace(account, otherOwner)}>Sync it…</Button>
        </SettingRow>
      )}
      <NameFields key={account.id} account={account} />
      <Note>Signing out keeps your work on this computer. Sync and sharing pause until you sign back in.</Note>
      <TwoFactor key={sessionToken} token={sessionToken} />
    </Group>
  )
}

export const block: SettingsBlock = { section: 'account', order: 10, component: AccountSettings }
