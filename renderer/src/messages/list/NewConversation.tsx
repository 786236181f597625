// Begins a conversation with somebody by their handle, or invites an e-mail address.
import { type FormEvent, useEffect, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { sendLine } from '../../lib/kit/sendLine.ts'
import { noteChosen } from '../room/chosen.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { openWhenMade } from '../store/openWhenMade.ts'
import styles from './list.module.css'

export const isEmailAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

export function NewConversation({ onDone }: { onDone: () => void }) {
  const [text, setText] = useState('')
  const [notice, setNotice] = useState<{ text: string; isError: boolean } | null>(null)
  const [busy, setBusy] = useState(false)
  const [asked, setAsked] = useState<string | null>(null)
  const hasAccepted = useMessagingStore(({ conversations }) =>
    conversations.some(({ kind, members }) => kind === 'dm' && members.some(({ email }) => email === asked)),
  )
  useEffect(() => {
    if (hasAccepted) onDone()
  }, [hasAccepted, onDone])

  async function inviteOrStartConversation(event: FormEvent): Promise<void> {
    event.preventDefault()
    setNotice(null)
    const wanted = text.trim()
    if (!wanted || busy) return
    setBusy(true)
    const { inviteContact, startDm } = useMessagingStore.getState()
    if (isEmailAddress(wanted)) {
      const asking = inviteContact(wanted)
      await sendLine(text, setText, async () => (await asking).ok)
      const invited = await asking
      if (invited.ok) setAsked(wanted.toLowerCase())
      const sentence = !invited.ok
        ? invited.error
        : invited.status === 'requested'
          ? 'Request sent — they can accept it in their inbox.'
          : "Invite sent — they'll get an email to join OmbrixDesk."
      setNotice({ text: sentence, isError: !invited.ok })
    } else {
      const open = openWhenMade(useMessagingStore.getState)
      const started = await startDm(wanted)
      if (started.ok) {
        await open(started.id)
        noteChosen()
        return onDone()
      }
      setNotice({ text: started.error, isError: true })
    }
    setBusy(false)
  }
  return (
    <form className={styles.start} onSubmit={(event) => void inviteOrStartConversation(event)}>
      <TextField
        autoFocus
        aria-label="Handle or e-mail address"
        placeholder="Handle or e-mail address"
        spellCheck={false}
        value={text}
        onChange={setText}
        error={notice?.isError ? notice.text : undefined}
        hint={notice?.isError ? undefined : notice?.text}
        onKeyDown={(event) => event.key === 'Escape' && onDone()}
      />
      <Button type="submit" disabled={busy || !text.trim()}>
        Start
      </Button>
    </form>
  )
}
