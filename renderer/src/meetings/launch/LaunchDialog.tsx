// Asks, before a meeting about something, who comes and what they may do with it.
import { type FormEvent, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Radio } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useMeetingRoomStore } from '../room/roomStore.ts'
import styles from './LaunchDialog.module.css'
import { startArtifactMeeting, useMeetingLaunchStore } from './launch.ts'
import { type AccessLevel, type AfterMeeting, readAddresses, type ShareResult, shareWithAttendees } from './shareWithAttendees.ts'

const LEVELS: readonly { id: AccessLevel; label: string; hint: string }[] = [
  { id: 'view-once', label: 'View during the meeting', hint: 'They see it by a link that ends with the meeting.' },
  { id: 'collaborate', label: 'Collaborate', hint: 'They may edit it with you.' },
]
const ENDS: readonly { value: AfterMeeting; label: string }[] = [
  { value: 'downgrade-view', label: 'Make it read-only' },
  { value: 'keep', label: 'Keep collaborate access' },
  { value: 'revoke', label: 'Revoke access' },
]

/** With other rights people get a new line to the service, and would miss a call before that. */
const NEW_LINE_MS = 3000

function describe({ shared, mailable, emailed, failed }: ShareResult): string | null {
  if (failed.length) return `Shared with ${shared}; could not reach ${failed.join(', ')}.`
  if (emailed < mailable) return `Shared with ${shared} in their inbox; some emails could not be sent.`
  return shared ? `Shared and invited ${shared} ${shared === 1 ? 'person' : 'people'}.` : null
}

function tell(result: ShareResult): void {
  const text = describe(result)
  const { liveDocId } = result
  if (!text) return
  const open = { label: 'Open the shared copy', run: () => useViewStore.getState().goLiveDoc(liveDocId ?? '') }
  showNotice(
    { text: `Meeting started. ${text}`, icon: result.failed.length ? 'warning' : 'group', ...(liveDocId && { action: open }) },
    12_000,
  )
}

export default function LaunchDialog() {
  const { origin, close } = useMeetingLaunchStore()
  const about = origin && ('nodeId' in origin ? origin.nodeId : origin.id)
  const [text, setText, forgetText] = useKeptWords(about && `people for ${about}`, '')
  const [level, setLevel] = useState<AccessLevel>('view-once')
  const [after, setAfter] = useState<AfterMeeting>('downgrade-view')
  const [isStarting, setStarting] = useState(false)
  if (!origin) return null

  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (isStarting) return
    setStarting(true)
    const addresses = readAddresses(text)
    const roomId = await startArtifactMeeting(origin)
    if (roomId) forgetText()
    close()
    if (!roomId || !addresses.length) return
    const call = (result: ShareResult) => {
      const { invite } = useMeetingRoomStore.getState()
      for (const accountId of result.accountIds ?? []) setTimeout(() => invite({ accountId }), NEW_LINE_MS)
      tell(result)
    }
    shareWithAttendees({ origin, addresses, level, after }).then(call, (fault: unknown) => {
      console.error('[meetings] an item could not be shared:', fault)
      showNotice({ text: 'Meeting started, but the item could not be shared. You can share it from its own menu.', icon: 'error' }, 12_000)
    })
  }
  return (
    <Dialog
      title="Start a meeting"
      width={460}
      testId="meeting-launch"
      onClose={close}
      actions={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button tone="primary" type="submit" form="meeting-launch" disabled={isStarting}>
            Start meeting
          </Button>
        </>
      }
    >
      <form id="meeting-launch" className={styles.form} onSubmit={(event) => void submit(event)}>
        <p>From {origin.title.trim() || 'this item'}. Invite people and choose what access they get to it.</p>
        <TextField label="Invite people (emails, optional)" value={text} onChange={setText} autoComplete="off" />
        <fieldset>
          <legend>Access for attendees</legend>
          {LEVELS.map(({ id, label, hint }) => (
            <Radio
              key={id}
              name="meeting-access"
              checked={level === id}
              onChange={() => setLevel(id)}
              label={
                <span>
                  {label}
                  <small>{hint}</small>
                </span>
              }
            />
          ))}
        </fieldset>
        {level === 'collaborate' && <SelectField label="When the meeting ends" value={after} onChange={setAfter} options={ENDS} />}
      </form>
    </Dialog>
  )
}
