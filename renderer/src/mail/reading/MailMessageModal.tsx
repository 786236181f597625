// One message over the screen that is showing, to be read and answered without leaving it.
import { useEffect, useRef, useState } from 'react'
import { sizeLabel } from '../../../../shared/fileSize.ts'
import type { MailMessage, ThreadMessage } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextArea, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { goOnBehind } from '../../lib/services/textField.ts'
import { useMailModalStore } from '../../lib/stores/mailModal.ts'
import { splitAddresses } from '../compose/addresses.ts'
import type { ComposeDraft } from '../compose/keptDraft.ts'
import { tellNotSent, tellRefused } from '../compose/outcome.ts'
import { fullMailDate } from '../dates.ts'
import { useMailStore } from '../store/mailStore.ts'
import { replyTo } from '../store/reply.ts'
import { openAttachment, saveAttachment } from './attachments.ts'
import { LinkedText } from './LinkedText.tsx'
import styles from './modal.module.css'

type Loaded = { message: MailMessage; trail: ThreadMessage[]; user: string; own: string } | { error: string } | null
const MOST_EARLIER = 8

async function load(uid: number): Promise<Loaded> {
  try {
    const answer = await api.mail.get(uid)
    if (!answer.ok) return answer
    const { message } = answer
    const [thread, account] = await Promise.all([
      api.mail.storedThread({ mode: 'thread', uids: [uid], rootMessageId: message.references[0] }).catch(() => null),
      api.mail.getAccount(),
    ])
    api.mail.markSeen(uid).catch(() => {})
    const earlier = thread?.ok ? thread.messages.filter((one) => one.uid !== uid && one.date < message.date) : []
    return { message, trail: earlier.slice(-MOST_EARLIER), user: account.user, own: account.email || account.user }
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) }
  }
}

export default function MailMessageModal() {
  const { uid, close } = useMailModalStore()
  return uid === null ? null : <Modal key={uid} uid={uid} onClose={close} />
}

function Modal({ uid, onClose }: { uid: number; onClose(): void }) {
  const [loaded, setLoaded] = useState<Loaded>(null)
  const [reply, setReply] = useState<{ draft: ComposeDraft; all: boolean } | null>(null)
  const [sending, setSending] = useState<'idle' | 'sending' | 'sent'>('idle')
  const [showsTrail, setShowsTrail] = useState(false)
  const [words, keep, forget] = useKeptWords(`reply to ${uid}`, { messageId: '', text: '' })
  useEffect(() => {
    let isHere = true
    void load(uid).then((answer) => isHere && setLoaded(answer))
    return () => {
      isHere = false
    }
  }, [uid])

  const ready = loaded && 'message' in loaded ? loaded : null
  const message = ready?.message
  /** In another mailbox another letter has this number. */
  const messageId = message?.messageId ?? ''
  const textOf = (kept: typeof words) => (kept.messageId === messageId ? kept.text : '')
  const text = textOf(words)
  const setText: ReplyProps['setText'] = (next) =>
    keep((before) => ({ messageId, text: typeof next === 'string' ? next : next(textOf(before)) }))
  const answer = (all: boolean) => ready && setReply({ draft: { ...replyTo(ready.message, all, ready.own), text: '' }, all })
  const leave = async () => {
    const isWritten = reply && text.trim() && sending === 'idle'
    if (isWritten && !(await askToConfirm({ title: 'Discard your reply?', confirmLabel: 'Discard', danger: true }))) return
    if (reply) forget()
    onClose()
  }
  const onSending: ReplyProps['onSending'] = (state) => {
    if (state === 'sent') forget()
    setSending(state)
  }
  const title = message ? message.subject || 'Message' : loaded ? 'Message' : 'Opening…'
  return (
    <Dialog
      title={title}
      width={640}
      testId="mail-modal"
      closeOnBackdrop={sending !== 'sending'}
      onClose={() => sending !== 'sending' && void leave()}
      corner={<IconButton icon="close" label="Close" onClick={() => void leave()} />}
      actions={
        ready &&
        !reply &&
        sending !== 'sent' && (
          <>
            <Button icon="reply_all" onClick={() => answer(true)}>
              Reply all
            </Button>
            <Button icon="reply" onClick={() => answer(false)}>
              Reply
            </Button>
          </>
        )
      }
    >
      {loaded && 'error' in loaded && (
        <p role="alert">
          Couldn’t open this message
          <br />
          {loaded.error}
        </p>
      )}
      {ready && message && (
        <div className={styles.letter}>
          <p className={styles.from}>
            {message.fromName && message.fromName !== message.fromAddress && `${message.fromName} · `}
            {message.fromAddress} · {fullMailDate(message.date)}
          </p>
          {ready.trail.length > 0 && (
            <Button tone="plain" small aria-expanded={showsTrail} onClick={() => setShowsTrail(!showsTrail)}>
              {ready.trail.length === 1 ? '1 earlier message in this thread' : `${ready.trail.length} earlier messages in this thread`}
            </Button>
          )}
          {showsTrail &&
            ready.trail.map(({ uid: earlier, fromName, fromAddress, date, bodyText }) => (
              <blockquote key={earlier}>
                <p className={styles.from}>
                  {fromName || fromAddress} · {fullMailDate(date)}
                </p>
                {(bodyText ?? '').trim() || '(no text part)'}
              </blockquote>
            ))}
          <div className={styles.text}>
            {message.text.trim() ? <LinkedText text={message.text.trim()} /> : '(This message has no plain-text part.)'}
          </div>
          {message.attachments.length > 0 && (
            <ul className={styles.attachments}>
              {message.attachments.map(({ filename, contentType, size }, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two attachments may have one name
                <li key={at} title={`${contentType} · ${sizeLabel(size)}`}>
                  <button type="button" data-tip="Open" onClick={() => void openAttachment({ uid, filename, index: at })}>
                    <SymbolIcon name="attach_file" size={14} /> {filename}
                  </button>
                  <IconButton
                    small
                    icon="download"
                    label={`Save ${filename}`}
                    onClick={() => void saveAttachment({ uid, filename, index: at })}
                  />
                </li>
              ))}
            </ul>
          )}
          {sending === 'sent' && <p role="status">Sent.</p>}
          {reply && sending !== 'sent' && (
            <Reply
              {...{ ...ready, ...reply, text, setText }}
              sending={sending === 'sending'}
              onSending={onSending}
              onCancel={() => setReply(null)}
            />
          )}
        </div>
      )}
    </Dialog>
  )
}

interface ReplyProps {
  user: string
  message: MailMessage
  trail: readonly ThreadMessage[]
  draft: ComposeDraft
  all: boolean
  text: string
  setText(text: string | ((now: string) => string)): void
  sending: boolean
  onSending(state: 'idle' | 'sending' | 'sent'): void
  onCancel(): void
}
function Reply({ user, message, trail, draft, all, text, setText, sending, onSending, onCancel }: ReplyProps) {
  const [to, setTo] = useState((draft.to ?? []).join(', '))
  const [cc, setCc] = useState((draft.cc ?? []).join(', '))
  const drafted = useRef('')
  const isHere = useRef(true)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])
  const [drafting, setDrafting] = useState(false)
  const [note, setNote] = useState('')
  const [error, setError] = useState<string | null>(null)
  const earlier = `${trail.length} earlier ${trail.length === 1 ? 'message' : 'messages'}`
  const ones = `${trail.length} earlier ${trail.length === 1 ? 'one' : 'ones'}`

  async function write() {
    setDrafting(true)
    const { subject, fromAddress: from, text: body } = message
    const answer = await api.mail
      .suggestReply(
        { subject, from, body },
        trail.map((one) => ({ from: one.fromAddress || one.fromName, date: one.date, body: one.bodyText ?? '' })),
      )
      .catch(() => null)
    setDrafting(false)
    if (answer?.ok && answer.skip) return setNote(answer.skipReason || 'This does not look like a message that wants a reply.')
    if (!answer?.ok) {
      if (answer?.needsApiKey) return setNote('No Anthropic API key set — add one in Settings → AI.')
      return setNote(answer?.error || 'The draft could not be written.')
    }
    // What the user wrote, also meanwhile, stays below.
    const { reply } = answer
    const before = drafted.current
    drafted.current = reply
    setText((now) => (now.trim() && now !== before ? `${reply}\n\n${now}` : reply))
    if (answer.note) setNote(`${answer.note} · drafted from ${earlier}`)
    else if (trail.length) setNote(`Drafted from this message and ${ones}. Check it before sending.`)
    else setNote('Drafted from this message alone. Check it before sending.')
  }
  async function send() {
    onSending('sending')
    setError(null)
    const { subject = '', inReplyTo, references } = draft
    const mail = { to: splitAddresses(to), cc: splitAddresses(cc), bcc: [], subject, text, inReplyTo, references }
    const answer = await api.mail.send(mail).catch(() => ({ ok: false as const, error: 'Sending failed — nothing left your mailbox.' }))
    tellRefused(answer)
    if (!answer.ok && !isHere.current) {
      useMailStore.getState().comeBack(user, { subject, inReplyTo, references, written: { to, cc, bcc: '', subject, text } })
      tellNotSent(mail, answer.error)
    }
    onSending(answer.ok || !isHere.current ? 'sent' : 'idle')
    if (!answer.ok) setError(answer.error)
  }
  return (
    <div className={styles.reply}>
      <TextField label="To" value={to} onChange={setTo} />
      {all && <TextField label="Cc" value={cc} onChange={setCc} />}
      <TextArea
        rows={8}
        // The button that brought it is gone, and with it the focus.
        autoFocus
        ref={goOnBehind}
        aria-label="Your reply"
        value={text}
        onChange={setText}
        placeholder="Write your reply, or draft one with AI."
        error={error}
      />
      {note && (
        <p className={styles.from} role="status">
          {note}
        </p>
      )}
      <footer>
        <Button
          tone="soft"
          disabled={drafting || sending}
          title={trail.length ? `Draft using this message and ${ones}` : 'Draft a reply to this message'}
          onClick={() => void write()}
        >
          {drafting ? 'Drafting…' : 'Draft with AI'}
        </Button>
        <Button disabled={sending} onClick={onCancel}>
          Cancel
        </Button>
        <Button tone="primary" disabled={sending || !text.trim()} onClick={() => void send()}>
          {sending ? 'Sending…' : 'Send'}
        </Button>
      </footer>
    </div>
  )
}
