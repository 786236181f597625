/*
 * Offers one switch for keeping connected apps signed in after a restart. The stored choice is
 * read when the block mounts, and a change is shown only once the call has answered with the value
 * that now holds.
 */
import { useEffect, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, ToggleRow } from '../panel/pieces.tsx'

const ON =
  'On: sign-ins that a site would only keep until you quit are kept for 30 days from their last use, so apps stay signed in after a restart or update. Signing out of an app still signs you out.'
const OFF =
  'Off: plain browser behaviour — an app that keeps its sign-in only until you quit will ask you to sign in again after every restart.'

function SignIns() {
  // Null means not known yet. If the read fails it stays null and the block stays hidden, so no
  // made-up position is shown.
  const [keep, setKeep] = useState<boolean | null>(null)
  const [problem, setProblem] = useState('')
  useEffect(() => {
    api.sessions.getKeepSignedIn().then(
      (answer) => setKeep(answer.keep),
      () => {},
    )
  }, [])
  if (keep === null) return null
  // A failure leaves keep untouched: the switch stays where it was and the reason appears below
  // it.
  const change = (next: boolean) => {
    setProblem('')
    api.sessions.setKeepSignedIn(next).then(
      (answer) => setKeep(answer.keep),
      (error: unknown) => setProblem((error instanceof Error && error.message) || 'Could not save that setting.'),
    )
  }
  return (
    <Group title="Connected app sign-ins" testId="sign-ins">
      <ToggleRow label="Keep connected apps signed in between launches" description={keep ? ON : OFF} checked={keep} onChange={change} />
      {problem && <Note tone="bad">{problem}</Note>}
    </Group>
  )
}

/** Only where the window can show such an app. */
const Shown = () => hasScreen('connected-app') && <SignIns />

export const block: SettingsBlock = { section: 'advanced', order: 21, component: Shown }
