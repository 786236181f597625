// The quiet line along the bottom: version, safety of the work and who is signed in at the left; terms, help and news at the right.
import { useEffect, useRef, useState } from 'react'
import { version } from '../../../../package.json'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { helpWords, openHelp } from '../../lib/services/help.ts'
import { accountName } from '../../lib/services/personName.ts'
import { isSignInAsked, useAccountStore } from '../../lib/stores/account.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { useUnsaved } from '../../lib/unsaved.ts'
import { buildDate, hasUnseenChanges } from '../dialogs/changelog.ts'
import { useShellDialog } from '../dialogs/shellDialog.ts'
import { UpdateStatus } from '../dialogs/UpdateStatus.tsx'
import styles from './Footer.module.css'
import { SyncStatusCard } from './SyncStatusCard.tsx'
import { chipTip, claimsSafety, syncLabels, unsavedWords } from './syncWords.ts'
import { useSyncShown } from './useSyncShown.ts'

/** As long as a tooltip waits. */
const HOVER_WAIT = 350

export function FooterStart() {
  return (
    <>
      <Version />
      <UpdateStatus />
      <SyncChip />
      <AccountButton />
      <VaultChip />
    </>
  )
}

/** What is found shows beside the version. */
async function checkForUpdates() {
  try {
    await api.update.check()
    if ((await api.update.getState()).kind === 'idle') showNotice({ text: 'This version does not look for updates.', icon: 'info' }, 5000)
  } catch (error) {
    console.warn('[update] not checked', error)
  }
}

function Version() {
  const [isPreview, setPreview] = useState(false)
  useEffect(() => {
    // Not knowing it only leaves the button where it is.
    api.app.isPreviewBuild().then(setPreview, () => {})
  }, [])
  if (isPreview) return null
  const built = buildDate ? ` · build ${buildDate}` : ''
  return (
    <button
      type="button"
      className={styles.item}
      data-tip={`OmbrixDesk ${version}${built} — click to check for updates`}
      onClick={() => void checkForUpdates()}
    >
      v{version}
      {buildDate && <span className={styles.date}> · {buildDate}</span>}
    </button>
  )
}

function SyncChip() {
  const { state, lastError } = useSyncShown()
  const unsaved = useUnsaved()
  const words = unsaved && claimsSafety(state) ? unsavedWords[unsaved] : null
  const [told, setTold] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const leave = () => {
    clearTimeout(timer.current)
    setTold(false)
  }
  useEffect(() => () => clearTimeout(timer.current), [])
  return (
    <span
      className={styles.plain}
      data-testid="footer-sync-chip"
      data-sync-state={state}
      onPointerEnter={() => {
        timer.current = setTimeout(() => setTold(true), HOVER_WAIT)
      }}
      onPointerLeave={leave}
    >
      <i className={styles.dot} />
      {words?.label ?? syncLabels[state].chip}
      <span className="visually-hidden">{words?.tip ?? chipTip(state, lastError)}</span>
      {told && (
        <span className={styles.told} aria-hidden="true">
          <SyncStatusCard />
        </span>
      )}
    </span>
  )
}

function AccountButton() {
  const account = useAccountStore((state) => state.account)
  if (!account) return null
  const name = accountName(account)
  const signOut = async () => {
    const sure = await askToConfirm({
      title: `Sign out of ${account.email}?`,
      body: 'Your local data stays on this device. Shared inbox items stay until you remove them.',
      confirmLabel: 'Sign out',
    })
    if (sure) await useAccountStore.getState().signOut()
  }
  return (
    <button
      type="button"
      className={styles.item}
      data-testid="footer-account"
      data-tip={`Signed in as ${account.email} — click to sign out`}
      onClick={() => void signOut()}
    >
      <Avatar name={name} colour={colourOfPerson(account.handle || name)} small named={false} />
      {name}
    </button>
  )
}

function VaultChip() {
  const { meta, unlocked } = useVaultStore()
  if (!meta?.exists) return null
  const tip = unlocked
    ? 'OmbrixVault unlocked. Your secrets stay on this device — OmbrixDesk never sees them.'
    : 'OmbrixVault is locked. Unlock it from the OmbrixVault view to use saved credentials.'
  return (
    <span className={styles.plain} data-testid="footer-trust-chip" data-tip={tip}>
      <SymbolIcon name={unlocked ? 'lock_open' : 'lock'} size={13} className={unlocked ? styles.open : undefined} />
      Local · encrypted
    </span>
  )
}

export function FooterEnd() {
  const { dialog, show } = useShellDialog()
  const before = useRef(dialog)
  const [unseen, setUnseen] = useState(hasUnseenChanges)
  // What it leads to would open behind the sign-in page.
  const hasHelp = !useAccountStore(isSignInAsked)
  useEffect(() => {
    if (before.current === 'changelog' && dialog !== 'changelog') setUnseen(hasUnseenChanges())
    before.current = dialog
  }, [dialog])
  useEffect(
    () =>
      api.app.onMenuEvent((name) => {
        if (name === 'show-whats-new') show('changelog')
        if (name === 'show-terms') show('terms')
      }),
    [show],
  )
  useEffect(() => {
    const help = () => show('help')
    addEventListener('zv:help', help)
    return () => removeEventListener('zv:help', help)
  }, [show])
  return (
    <>
      <button type="button" className={styles.item} onClick={() => show('terms')}>
        Terms of Use
      </button>
      {hasHelp && (
        <button type="button" className={styles.item} data-tip={helpWords} onClick={openHelp}>
          Help & support
        </button>
      )}
      <button
        type="button"
        className={unseen ? styles.news : styles.item}
        data-tip="See everything that’s changed across releases"
        onClick={() => show('changelog')}
      >
        {unseen && <i className={styles.new} role="img" aria-label="New updates available" />}
        What’s new
      </button>
    </>
  )
}
