// Writes one message. Nothing leaves the mailbox before a second press has confirmed to whom it goes.
import { type MouseEvent, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { newId } from '../../../../shared/newId.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { onFlush } from '../../lib/link/flush.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { useSavePause } from '../../lib/savePause.ts'
import { useMailStore } from '../store/mailStore.ts'
import { AddressInput } from './AddressInput.tsx'
import { looksLikeAddress, splitAddresses } from './addresses.ts'
import styles from './compose.module.css'
import type { ComposeDraft } from './keptDraft.ts'
import { forgetSent, keepDraft, noteSending } from './keptDraft.ts'
import { tellNotSent, tellRefused } from './outcome.ts'

interface Props {
  draft: ComposeDraft
  onClose(): void
  onSent(): void
}
const FIELDS = ['to', 'cc', 'bcc'] as const
const SEND_KEYS = api.platform === 'darwin' ? '⌘↵' : 'Ctrl+↵'
const LABELS = { to: 'To', cc: 'Cc', bcc: 'Bcc' }

/** What was begun earlier is written on there: above the letter that is answered. */
function endOfWords(written: string, given: string): number {
  const [quoted = ''] = /\n\nOn .+ wrote:\n.*$/s.exec(given) ?? []
  return written.endsWith(quoted) ? written.length - quoted.length : written.length
}

export function ComposeDialog({ draft, onClose, onSent }: Props) {
  const { account, send } = useMailStore.getState()
  const listed = (list: readonly string[] | undefined) => (list ?? []).join(', ')
  const [start] = useState(() => ({
    to: listed(draft.to),
    cc: listed(draft.cc),
    bcc: listed(draft.bcc),
    subject: draft.subject ?? '',
    text: draft.text ?? '',
  }))
  const [fields, setFields] = useState(draft.written ?? start)
  const [hadCopies] = useState(Boolean(fields.cc || fields.bcc))
  const [copies, setCopies] = useState(hadCopies)
  const [armed, setArmed] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // Whoever comes back meanwhile must not send it twice.
  const sending = useMailStore((state) => state.sending === fields)
  const ids = useId()
  const [to, cc, bcc] = FIELDS.map((field) => splitAddresses(fields[field])) as [string[], string[], string[]]

  const latest = useRef(fields)
  const keepNow = useRef(() => {})
  keepNow.current = () => keepDraft(account?.user ?? '', { ...draft, written: latest.current })
  const pause = useSavePause(() => isHere.current && keepNow.current())
  const isHere = useRef(true)
  useEffect(() => {
    latest.current = fields
    // The draft of an AI can't be had again.
    if (fields === (draft.written ?? start) && !draft.aiDrafted) return
    pause.touch()
    return onFlush(keepNow.current)
  }, [fields, draft, start, pause])
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
      useMailStore.getState().keepWritten(draft, latest.current)
    }
  }, [draft])

  const change = (field: keyof typeof fields) => (event: { target: { value: string } }) => {
    // It would go without these words.
    if (sending) return
    setFields({ ...fields, [field]: event.target.value })
    setArmed(false)
  }

  async function press() {
    if (sending) return
    const wrong = [...to, ...cc, ...bcc].find((address) => !looksLikeAddress(address))
    if (!to.length) return setError('Add at least one recipient in the To field.')
    if (wrong) return setError(`That does not look like an email address: ${wrong}`)
    setError(null)
    if (!armed) return setArmed(true)
    setArmed(false)
    const { subject, text } = fields
    const { inReplyTo, references, meeting } = draft
    const id = newId()
    keepNow.current()
    noteSending(id)
    const mail = { id, to, cc, bcc, subject, text, inReplyTo, references, meeting }
    useMailStore.setState({ sending: fields })
    const answer = await send(mail).catch(() => null)
    noteSending(null)
    useMailStore.setState({ sending: null })
    if (!answer?.ok) {
      const reason = answer?.error || 'Sending failed — nothing left your mailbox.'
      if (!isHere.current) tellNotSent(mail, reason)
      return setError(reason)
    }
    const copied = cc.length + bcc.length
    showNotice({ text: `Sent to ${to.join(', ')}${copied ? ` (+${copied} cc/bcc)` : ''}`, icon: 'send' }, 6000)
    tellRefused(answer)
    onSent()
    const waited = forgetSent(account?.user ?? '', fields)
    if (waited) useMailStore.setState(({ aside }) => ({ aside: aside.filter(({ id }) => id !== waited) }))
    // Whoever left may be writing another one by now.
    const { composing } = useMailStore.getState()
    if (isHere.current || !composing || composing.written === latest.current) onClose()
  }

  // That of an AI can't be had again either.
  const differsFrom = (other: typeof fields) => Object.entries(fields).some(([key, value]) => value !== other[key as keyof typeof fields])
  const isChanged = draft.aiDrafted || differsFrom(start)
  const discard = () => (isChanged ? useMailStore.getState().discard(draft, latest.current) : onClose())
  /** A press beside the dialog must not cost what was written. */
  async function leave() {
    if (sending) return
    if (!isChanged) return onClose()
    // One that was kept and only looked at.
    if (draft.written && !differsFrom(draft.written)) return useMailStore.getState().keepForLater(draft, latest.current)
    const choice = await askToChoose({
      title: 'Discard this message?',
      choices: [
        { value: 'keep', label: 'Keep for later', hint: 'It waits above your letters.' },
        { value: 'discard', label: 'Discard', danger: true },
      ],
    })
    if (choice === 'keep') useMailStore.getState().keepForLater(draft, latest.current)
    else if (choice === 'discard') discard()
  }

  // A key held down or a double click would confirm what nobody has read yet.
  const onSend = ({ detail }: MouseEvent) => {
    if (detail < 2) void press()
  }
  const [goesOn] = useState(draft.written !== undefined)
  const [knowsWhom] = useState(to.length > 0 && to.every(looksLikeAddress))
  const form = useRef<HTMLDivElement>(null)
  const words = useRef<HTMLTextAreaElement>(null)
  // Before the dialog gives the focus to its first field: an answer knows whom it goes to, and so does a letter that was set aside.
  useLayoutEffect(() => {
    if (!knowsWhom) return
    const { current: field } = words
    field?.focus()
    const place = goesOn ? endOfWords(field?.value ?? '', start.text) : 0
    field?.setSelectionRange(place, place)
  }, [start, goesOn, knowsWhom])
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
      // A control that went away leaves the focus on the page.
      const { target } = event
      if (target !== document.body && !form.current?.closest('[role="dialog"]')?.contains(target as Element)) return
      event.preventDefault()
      if (!event.repeat) void press()
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  })
  const nextStep = armed ? 'Confirm send' : 'Send'
  const heading = /^re:/i.test(draft.subject ?? '') ? 'Reply' : 'New message'
  return (
    <Dialog
      title={heading}
      label={heading}
      width={640}
      onClose={() => void leave()}
      testId="mail-compose"
      actions={
        <>
          <span className={styles.hint}>{armed ? `${SEND_KEYS} again to confirm` : `${SEND_KEYS} to send`}</span>
          <Button onClick={discard} disabled={sending}>
            Discard
          </Button>
          <Button tone="primary" icon="send" onClick={onSend} disabled={sending}>
            {sending ? 'Sending…' : nextStep}
          </Button>
        </>
      }
    >
      <div ref={form} className={styles.form}>
        <p className={styles.from}>from {account?.email || account?.user}</p>
        {draft.aiDrafted && <p className={styles.drafted}>Drafted by AI in your voice. Read it over and edit anything before you send.</p>}
        {draft.meeting && <p className={styles.from}>A calendar file goes along, so that their calendars change too.</p>}
        {FIELDS.filter((field) => field === 'to' || copies).map((field) => (
          <div key={field} className={styles.line}>
            <label htmlFor={`${ids}-${field}`} className={styles.name}>
              {LABELS[field]}
            </label>
            {/* Before the field for the Tab key, which leads from there to the subject. */}
            {field === 'to' && !copies && (
              <Button tone="plain" small className={styles.copies} onClick={() => setCopies(true)}>
                Cc/Bcc
              </Button>
            )}
            <AddressInput
              id={`${ids}-${field}`}
              value={fields[field]}
              onChange={(value) => change(field)({ target: { value } })}
              placeholder={field === 'to' ? 'name@example.com' : undefined}
              // The button that brought the copies is gone, and with it the focus.
              autoFocus={field === 'to' ? !knowsWhom : field === 'cc' && !hadCopies}
            />
          </div>
        ))}
        <div className={styles.line}>
          <label>
            <span>Subj</span>
            <input type="text" value={fields.subject} onChange={change('subject')} placeholder="Subject" />
          </label>
        </div>
        <textarea
          ref={words}
          rows={12}
          value={fields.text}
          onChange={change('text')}
          placeholder="Write your message…"
          aria-label="Message"
          className={styles.text}
        />
        {(armed || sending) && (
          <p className={styles.armed} role="status">
            Sending to {to.join(', ')}
            {cc.length > 0 && ` · cc ${cc.join(', ')}`}
            {bcc.length > 0 && ` · bcc ${bcc.join(', ')}`}
          </p>
        )}
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
      </div>
    </Dialog>
  )
}
