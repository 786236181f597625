// Asks for whom a recorded message is.
import { type FormEvent, type KeyboardEvent, useEffect, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { personName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { usePeopleStore } from '../../lib/stores/people.ts'
import { usePresenceStore } from '../../lib/stores/presence.ts'
import { useMessagingStore } from '../../messages/index.ts'
import styles from './MessageDialog.module.css'
import { discardMessage, recordMessage } from './messageRecorder.ts'
import { type Teammate, useMessageRecorder } from './recorderStore.ts'

const MOST = 6

function useTeammates(query: string): Teammate[] {
  const people = usePeopleStore((state) => state.people)
  const peers = usePresenceStore((state) => state.peers)
  const conversations = useMessagingStore((state) => state.conversations)
  const own = useAccountStore((state) => state.account?.id)
  useEffect(() => {
    const { attempted, load } = usePeopleStore.getState()
    if (!attempted) void load()
  }, [])
  // Whoever is away now can be written to all the same.
  const writtenTo = conversations.flatMap(({ members }) => members).filter(({ bot }) => !bot)
  const all = new Map([...writtenTo, ...people, ...Object.values(peers)].map((person) => [person.accountId, person]))
  const wanted = query.trim().toLowerCase()
  return [...all.values()]
    .filter(({ accountId }) => accountId !== own)
    .map((person) => ({ accountId: person.accountId, handle: person.handle, name: personName(person) }))
    .filter(({ name, handle }) => `${name} ${handle}`.toLowerCase().includes(wanted))
    .slice(0, MOST)
}

export default function MessageDialog() {
  const [query, setQuery] = useState('')
  const [at, setAt] = useState(0)
  const [teammate, setTeammate] = useState<Teammate | null>(null)
  const [text, setText, forgetText] = useKeptWords('recorded message', '')
  const [video, setVideo] = useState(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const found = useTeammates(query)
  const highlighted = Math.min(at, found.length - 1)
  const pick = (person: Teammate | undefined) => {
    if (!person) return
    setTeammate(person)
    setQuery('')
    setError(null)
  }
  const onKey = (event: KeyboardEvent) => {
    const { key } = event
    if (key === 'Backspace' && !query) setTeammate(null)
    if (key === 'ArrowDown') setAt(Math.min(found.length - 1, highlighted + 1))
    if (key === 'ArrowUp') setAt(Math.max(0, highlighted - 1))
    if (key === 'Enter' && found.length && !teammate) pick(found[highlighted])
    else if (!key.startsWith('Arrow')) return
    event.preventDefault()
  }
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (busy) return
    setBusy(true)
    setError(null)
    const refusal = await recordMessage(teammate, { text, video })
    if (refusal === null && useMessageRecorder.getState().status === 'recording') forgetText()
    setError(refusal)
    setBusy(false)
  }
  return (
    <Dialog
      title="Send a recorded message"
      testId="recorded-message"
      onClose={discardMessage}
      actions={
        <>
          <Button onClick={discardMessage}>Cancel</Button>
          <Button tone="primary" icon={video ? 'videocam' : 'mic'} type="submit" form="recorded-message" disabled={busy}>
            Record
          </Button>
        </>
      }
    >
      <form id="recorded-message" className={styles.form} onSubmit={(event) => void submit(event)}>
        <TextField
          label={teammate ? `To ${teammate.name}` : 'To'}
          placeholder={teammate ? 'Backspace chooses somebody else' : 'Find a teammate'}
          value={query}
          onChange={setQuery}
          onKeyDown={onKey}
          autoComplete="off"
          error={error}
        />
        {!teammate && (
          <div className={styles.people}>
            {found.map((person, index) => (
              <button
                key={person.accountId}
                type="button"
                className={join(index === highlighted && styles.highlighted)}
                onClick={() => pick(person)}
              >
                {person.name}
              </button>
            ))}
            {!found.length && <p>{query ? 'Nobody of that name.' : 'Your teammates appear here.'}</p>}
          </div>
        )}
        <TextField label="A few words (optional)" value={text} onChange={setText} />
        <Check checked={video} onChange={setVideo} label="With your camera" />
      </form>
    </Dialog>
  )
}
