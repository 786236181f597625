// What leaves this computer, with a switch for each.
import { useEffect, useState } from 'react'
import type { PrivacyPrefs } from '../../../../bridge/families/privacy.ts'
import { api } from '../../lib/api/index.ts'
import { supportAddress } from '../../lib/cloud/account.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { isKeptLocal, keepLocal } from '../../lib/services/keepLocal.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, ToggleRow } from '../panel/pieces.tsx'
import styles from './Privacy.module.css'
import { allowSharing, useSharingSwitches } from './switches.ts'
import { describeUpdateState } from './updateWords.ts'

function PrivacySettings() {
  const enforced = useCapabilitiesStore((state) => state.consent_enforced)
  const { usage, crashes } = useSharingSwitches()
  const [prefs, setPrefs] = useState<PrivacyPrefs | null>(null)
  const [problem, setProblem] = useState('')
  useEffect(() => {
    api.privacy.getPrefs().then(setPrefs, () => {})
  }, [])
  const change = (patch: Partial<PrivacyPrefs>) => {
    setProblem('')
    api.privacy.setPrefs(patch).then(setPrefs, () => setProblem('That could not be saved. The switch stays as it was.'))
  }
  return (
    <Group
      title="Privacy"
      testId="privacy"
      text={`Usage data and crash reports are off unless you turn them on. Each switch applies to this computer and takes effect at once; reports are sent only while you are signed in.${
        enforced
          ? ' Our server refuses them from anyone who has not turned them on, and turning one off also deletes what it had sent.'
          : ''
      }`}
    >
      <ToggleRow
        label="Share usage data"
        description="A summary of counts sent to OmbrixDesk: your app version, Mac or Windows, how many work widgets of each type, desks and folders you have, focus sessions and minutes, AI requests with their tokens and estimated cost, and your onboarding progress. Never titles or contents."
        checked={usage}
        onChange={(on) => allowSharing('usage', on)}
        testId="privacy-usage-toggle"
      />
      <ToggleRow
        label="Send crash reports"
        description="Details of errors the app recorded, sent to OmbrixDesk: the error message, where in the app it happened and your version. An error message can quote text that was on screen."
        checked={crashes}
        onChange={(on) => allowSharing('crashes', on)}
        testId="privacy-crash-toggle"
      />
      <ToggleRow
        label="Check for updates automatically"
        description="On by default. At launch, every 6 hours and when the computer wakes, the app downloads a small version file from the OmbrixDesk download server. The request carries no account or device identifier, only what any download reveals, such as your IP address. Off, you only hear about updates when you check."
        checked={prefs?.autoUpdateChecks ?? true}
        disabled={!prefs}
        onChange={(autoUpdateChecks) => change({ autoUpdateChecks })}
        testId="privacy-updates-toggle"
      />
      <UpdateCheck />
      <ToggleRow
        label="Background AI tasks"
        description="Off by default. On, the app sends your content to an AI provider without you asking each time, using your own API key: names for untitled items (up to 40 at each launch, the first 400 characters of each, to Anthropic), search embeddings (the text of your documents and knowledge entries as they change, and your search questions, to OpenAI), and a second look at what you tell the assistant, to remember what matters later. Off, untitled items are named only from their own text, search matches words, and nothing is remembered from chats. Work a local model does on this computer is not affected by this switch; learning from your documents into Memory has its own switch, in Settings › AI › Local."
        checked={prefs?.backgroundAi ?? false}
        disabled={!prefs}
        onChange={(backgroundAi) => change({ backgroundAi })}
        testId="privacy-background-ai-toggle"
      />
      {problem && <Note tone="bad">{problem}</Note>}
      <KeepLocal />
    </Group>
  )
}

function UpdateCheck() {
  const [state, setState] = useState<unknown>(null)
  const [isNever, setNever] = useState(false)
  useEffect(() => api.update.onState(setState), [])
  async function check() {
    await api.update.check()
    setNever((await api.update.getState()).kind === 'idle')
  }
  const words = isNever ? 'This version does not look for updates.' : describeUpdateState(state)
  return (
    <div className={styles.check}>
      <Button small onClick={() => void check()}>
        Check now
      </Button>
      <span role="status">{words}</span>
    </div>
  )
}

/** The newer rows of the other devices would undo a backup that was put back here. Null: not now. */
async function askAboutRestore(): Promise<'restored' | 'newer' | null> {
  if (!(await api.workspaceSync.isRestoreUnsettled())) return 'newer'
  return askToChoose({
    title: 'Keep the restored state everywhere?',
    body: 'A backup was put back on this computer, and your other devices have newer changes.',
    choices: [
      {
        value: 'restored',
        label: 'Keep the restored state',
        hint: 'Other devices go back to it too. What they have made since then stays.',
      },
      { value: 'newer', label: 'Take the newer changes', hint: 'What was changed elsewhere since the backup comes here.' },
    ],
  })
}

function KeepLocal() {
  const archive = useCapabilitiesStore((state) => state.account_archive)
  const [kept, setKept] = useState(isKeptLocal)
  const [busy, setBusy] = useState(false)
  const [note, setNote] = useState('')
  async function change(on: boolean) {
    setNote('')
    if (!on) {
      const holds = await askAboutRestore()
      if (holds === null) return
      setBusy(true)
      const answer = await api.backup.snapshotBeforeSyncResume().catch(() => null)
      setBusy(false)
      if (!answer?.ok || !answer.path) {
        setNote(
          'Sync was not turned back on: a backup of this computer could not be saved first. Try again, or make a backup in Settings > Data > Backup.',
        )
        return
      }
      // Before the next pass: what also changed elsewhere holds, as the note below the switch says.
      if (holds === 'newer')
        await api.workspaceSync.yieldToOthers().catch((error: unknown) => console.warn('[sync] edits kept their times:', error))
      await api.workspaceSync.settleRestore(holds === 'restored')
      const name = answer.path.split(/[/\\]/).at(-1)
      setNote(`Sync resumed. A backup of this computer was saved first (${name}, in the backups folder).`)
    }
    keepLocal(on)
    setKept(on)
  }
  return (
    <>
      <ToggleRow
        label="Keep this device local: don't sync"
        description={`Your personal workspace stops syncing: rooms, desks, work widgets, documents, tables, time blocks, files and synced preferences stay on this computer only, and changes from your other devices stop arriving here. Workspaces and desks you share with other people, sharing, OmbrixChat, OmbrixCall and live desks still go through our server. What is already on our server stays there${
          archive
            ? ' until you close your account (Account > Close and archive my account).'
            : `; to have it removed, ${supportAddress ? `email ${supportAddress}` : 'ask the people who run your account service'}.`
        }`}
        checked={kept}
        disabled={busy}
        onChange={(on) => void change(on)}
        testId="privacy-keep-local-toggle"
      />
      {kept && (
        <Note tone="warn">
          Using more than one device? They will drift apart. When you turn sync back on, this computer's changes upload, and where an item
          also changed on another device, that device's version wins. A backup of this computer is saved first.
        </Note>
      )}
      {note && <Note>{note}</Note>}
    </>
  )
}

export const block: SettingsBlock = { section: 'advanced', order: 80, component: PrivacySettings }
