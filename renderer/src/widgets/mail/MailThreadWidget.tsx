// One message, or the conversation it belongs to, as it is stored on this computer.
import { useCallback, useEffect, useReducer, useState } from 'react'
import type { ThreadMessage } from '../../../../shared/records/mail.ts'
import { parseMailThreadContent, splitQuotedHistory } from '../../../../shared/widgetContent/mailThread.ts'
import { api } from '../../lib/api/index.ts'
import { formatFullMoment } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openLetter } from '../../lib/services/openLetter.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import styles from './mail.module.css'

const AGAIN_MS = 1500
const LONGEST_WAIT_MS = 60_000
const dateOf = (date: number): string => (date ? formatFullMoment(date) : 'undated')

export default function MailThreadWidget({ widget, inline }: WidgetBodyProps) {
  const content = parseMailThreadContent(widget.content)
  const { editable } = usePresentation()
  const [found, setFound] = useState<{ messages: ThreadMessage[]; error: string | null; inThread?: number } | null>(null)
  const [looks, lookAgain] = useReducer((count: number) => count + 1, 0)
  const load = useCallback(async () => {
    const wanted = parseMailThreadContent(widget.content)
    const answer = await api.mail
      .storedThread(wanted)
      .catch((error: unknown) => ({ ok: false as const, error: error instanceof Error ? error.message : String(error) }))
    if (!answer.ok) return { messages: [], error: answer.error }
    // Whoever shows one letter alone has to hear of its answers too.
    const thread = wanted.mode === 'one' ? await api.mail.storedThread({ ...wanted, mode: 'thread' }).catch(() => null) : null
    return { messages: answer.messages, error: null, inThread: thread?.ok ? thread.messages.length : 0 }
  }, [widget.content])
  useEffect(() => api.mail.onNewMail(() => lookAgain()), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is read again when asked for
  useEffect(() => {
    let isHere = true
    let timer: ReturnType<typeof setTimeout>
    const look = async (again: number) => {
      const answer = await load()
      if (!isHere) return
      setFound(answer)
      // Texts that are still on their way come by themselves.
      if (answer.messages.some(({ bodyText }) => bodyText === null))
        timer = setTimeout(() => void look(Math.min(2 * again, LONGEST_WAIT_MS)), again)
    }
    void look(AGAIN_MS)
    return () => {
      isHere = false
      clearTimeout(timer)
    }
  }, [load, looks])

  const { mode, subject, fromName } = content
  const messages = found?.messages ?? []
  const [pinned] = content.uids
  // The server may have counted its messages anew since.
  const isMoved = pinned !== undefined && messages.length > 0 && !messages.some((one) => one.uid === pinned)
  const uid = isMoved || messages.length === 1 ? messages[0]?.uid : pinned
  const title = subject ?? (widget.title.trim() || messages.find((one) => one.subject)?.subject || 'Email')
  const check = () => void api.mail.list().then(lookAgain, lookAgain)
  const toggle = () => {
    const next = { ...(JSON.parse(widget.content || '{}') as object), mode: mode === 'thread' ? 'one' : 'thread' }
    void useWidgetStore.getState().update(widget.id, { content: JSON.stringify(next) })
  }
  const single = messages.length === 1 ? messages[0] : undefined
  const counted = messages.length === 1 ? '1 message in this thread' : `${messages.length} messages in this thread`
  const others = found?.inThread && found.inThread > 1 ? ` (${found.inThread})` : ''
  const isCounted = mode === 'thread' && (!found || messages.length > 0)
  const line = isCounted ? (found ? counted : '…') : single?.fromName || single?.fromAddress || fromName || 'One message'
  return (
    <WidgetBodyFrame
      widget={widget}
      label={title}
      inline={inline}
      aside={<IconButton small icon="refresh" label="Check for new replies" onClick={check} />}
    >
      <p className={styles.line}>{line}</p>
      {!found && <p className={styles.quiet}>Loading…</p>}
      {found && !messages.length && (
        <div className={styles.quiet}>
          <p>{found.error ?? 'This message is not in OmbrixDesk’s local copy of your mail.'}</p>
          {subject && (
            <p>
              It was pinned as “{subject}”{fromName && `, from ${fromName}`}.
            </p>
          )}
        </div>
      )}
      {messages.map((message) => (
        <article key={message.uid} className={styles.message}>
          {mode === 'thread' || messages.length > 1 ? (
            <header>
              <strong>{message.fromName || message.fromAddress || 'Unknown sender'}</strong>
              <time>{dateOf(message.date)}</time>
            </header>
          ) : (
            <header>
              <time>{dateOf(message.date)}</time>
              {message.toText && <span>To: {message.toText}</span>}
            </header>
          )}
          <MailMessageBody body={message.bodyText} />
          {message.attachments.length > 0 && (
            <ul className={styles.attachments}>
              {message.attachments.map(({ filename, sizeBytes }) => (
                <li key={filename} title={`${filename} · ${Math.max(1, Math.round(sizeBytes / 1024))} KB`}>
                  <SymbolIcon name="attach_file" size={14} /> {filename}
                </li>
              ))}
            </ul>
          )}
        </article>
      ))}
      {uid !== undefined && (
        <footer className={styles.foot}>
          {editable && (
            <Button tone="plain" small onClick={toggle}>
              {mode === 'thread' ? 'Show just this message' : `Show the whole thread${others}`}
            </Button>
          )}
          <Button tone="plain" small icon="open_in_new" onClick={() => void openLetter(uid, content.rootMessageId ?? null)}>
            Open in Mail
          </Button>
        </footer>
      )}
    </WidgetBodyFrame>
  )
}

export function MailMessageBody({ body }: { body: string | null }) {
  const [open, setOpen] = useState(false)
  if (body === null)
    return (
      <p className={styles.quiet}>The text of this message has not been downloaded yet — it will appear once OmbrixDesk has read it.</p>
    )
  const { main, quoted } = splitQuotedHistory(body)
  if (!main && !quoted) return <p className={styles.quiet}>This message has no text body.</p>
  const lines = quoted ? quoted.split('\n').length : 0
  return (
    <div className={styles.text}>
      {main}
      {lines > 0 && (
        <button type="button" aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? 'Hide quoted history' : `Show ${lines} more ${lines === 1 ? 'line' : 'lines'} of quoted history`}
        </button>
      )}
      {open && <blockquote>{quoted}</blockquote>}
    </div>
  )
}
