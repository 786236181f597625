// The open message and what can be done with it.
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { sizeLabel } from '../../../../shared/fileSize.ts'
import type { InboxItem, MailAttachment, MailMessage } from '../../../../shared/records/mail.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { answerOpen } from '../compose/answerOpen.ts'
import { fullMailDate, mailDate } from '../dates.ts'
import { DeskPicker } from '../organise/DeskPicker.tsx'
import { MailToTaskDialog } from '../organise/MailToTaskDialog.tsx'
import { sendMailToDesk } from '../organise/sendMailToDesk.ts'
import { useMailStore } from '../store/mailStore.ts'
import type { MailThread } from '../store/threads.ts'
import { openAttachment, saveAttachment } from './attachments.ts'
import { Invitation, isCalendarFile } from './Invitation.tsx'
import { LinkedText } from './LinkedText.tsx'
import { type MailLink, MessageFrame, readLetter } from './MessageFrame.tsx'
import { openMailLink } from './openLink.ts'
import styles from './reading.module.css'
import { alwaysShowPicturesOf, showsPicturesOf } from './trustedPictures.ts'

export function ReadingPane({ thread }: { thread?: MailThread }) {
  const open = useMailStore((state) => state.open)
  const openUid = useMailStore((state) => state.openUid)
  const loading = useMailStore((state) => state.loadingOpen)
  const conversation = thread && thread.messages.length > 1 ? <Conversation messages={thread.messages} openUid={openUid} /> : null
  if (open && open.uid === openUid) {
    return (
      <Message key={open.uid} message={open}>
        {conversation}
      </Message>
    )
  }
  if (loading && openUid !== null) {
    return (
      <section className={styles.pane}>
        {conversation}
        <Skeleton lines={6} className={styles.loading} />
      </section>
    )
  }
  return (
    <section className={styles.pane}>
      <EmptyState icon="mail" title="Nothing open" className={styles.nothing}>
        Choose a message to read it here.
      </EmptyState>
    </section>
  )
}

/** All letters of a conversation, the oldest first. */
function Conversation({ messages, openUid }: { messages: readonly InboxItem[]; openUid: number | null }) {
  const { openMessage } = useMailStore.getState()
  const current = useRef<HTMLButtonElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows the letter that is open
  useEffect(() => {
    current.current?.scrollIntoView({ block: 'nearest' })
  }, [openUid])
  return (
    <ol className={styles.conversation} aria-label={`${messages.length} messages in this conversation`}>
      {messages.map(({ uid, fromName, date, seen, snippet }) => (
        <li key={uid}>
          <button
            type="button"
            ref={uid === openUid ? current : undefined}
            aria-current={uid === openUid || undefined}
            className={seen ? undefined : styles.unread}
            onClick={() => void openMessage(uid)}
          >
            <b>{fromName}</b>
            <span>{snippet}</span>
            <time>{mailDate(date)}</time>
          </button>
        </li>
      ))}
    </ol>
  )
}

const LONGEST_LINK = 70
function describeLink({ address, label, number }: MailLink): string {
  const place = address.replace(/^(https?:\/\/(www\.)?|mailto:)/i, '')
  const short = place.length > LONGEST_LINK ? `${place.slice(0, LONGEST_LINK)}…` : place
  return [number && `[${number}]`, label === address ? short : `${label} — ${short}`].filter(Boolean).join(' ')
}

type Card = 'task' | 'desk' | null
function Message({ message, children }: { message: MailMessage; children: ReactNode }) {
  const { suggestReply, archive, bringBack, closeMessage } = useMailStore.getState()
  const [card, setCard] = useState<Card>(null)
  const deskButton = useRef<HTMLButtonElement>(null)
  const { uid, subject, fromName, fromAddress, to, date, text, html, attachments, folder } = message
  const letter = useMemo(() => (html ? readLetter(html) : null), [html])
  const many = new Set([...message.toAddresses, ...message.ccAddresses]).size > 1
  const [pictures, setPictures] = useState(() => showsPicturesOf(fromAddress))
  const invitation = attachments.findIndex(isCalendarFile)
  // Most invitations carry their file twice, for programs of two kinds.
  const isTwin = (file: MailAttachment, at: number) =>
    isCalendarFile(file) && attachments.findIndex((one) => isCalendarFile(one) && one.filename === file.filename) < at
  const listed = attachments.flatMap((file, at) => (isTwin(file, at) ? [] : { ...file, at }))

  return (
    <section className={styles.pane} aria-label={subject} data-testid="mail-message">
      <header className={styles.head}>
        <div className={styles.tools}>
          <Button icon="reply" onClick={() => void answerOpen(false)}>
            Reply
          </Button>
          {many && (
            <Button tone="plain" icon="reply_all" onClick={() => void answerOpen(true)}>
              Reply all
            </Button>
          )}
          <span className={styles.gap} />
          <IconButton icon="auto_awesome" label="Draft a reply with AI" onClick={() => void suggestReply(message)} />
          <IconButton icon="add_task" label="Make a task from this email" onClick={() => setCard('task')} />
          <IconButton ref={deskButton} icon="desk" label="Put on a desk" onClick={() => setCard(card === 'desk' ? null : 'desk')} />
          {folder ? (
            <IconButton icon="move_to_inbox" label="Move back to the inbox" onClick={() => void bringBack(uid)} />
          ) : (
            <IconButton icon="archive" label="Archive" onClick={() => void archive(uid)} />
          )}
          <IconButton icon="close" label="Close" onClick={closeMessage} />
        </div>
        <h2>{subject}</h2>
        <p>
          <strong>{fromName}</strong> {fromAddress && fromAddress !== fromName && <span>{fromAddress}</span>}
          <time>{fullMailDate(date)}</time>
        </p>
        {to && <p className={styles.to}>to {to.replace(/"([^"<>]*)" </g, '$1 <')}</p>}
        {message.ccAddresses.length > 0 && <p className={styles.to}>cc {message.ccAddresses.join(', ')}</p>}
        {folder && <p className={styles.to}>in the folder “{folder}”</p>}
        {(listed.length > 0 || (letter?.links.length ?? 0) > 0) && (
          <ul className={styles.parts}>
            {listed.map(({ filename, size, at }) => (
              <li key={at}>
                <button type="button" data-tip="Open" onClick={() => void openAttachment({ uid, filename, index: at })}>
                  <SymbolIcon name="attach_file" size={14} />
                  {filename} <small>{sizeLabel(size)}</small>
                </button>
                <IconButton
                  small
                  icon="download"
                  label={`Save ${filename}`}
                  onClick={() => void saveAttachment({ uid, filename, index: at })}
                />
              </li>
            ))}
            {letter && letter.links.length > 0 && (
              <li>
                <button
                  type="button"
                  onClick={(event) =>
                    openMenu(
                      event.currentTarget,
                      letter.links.map((link) => ({
                        label: describeLink(link),
                        icon: link.address.startsWith('mailto:') ? 'mail' : 'open_in_new',
                        onClick: () => void openMailLink(link.address),
                      })),
                      { label: 'Links in this message' },
                    )
                  }
                >
                  <SymbolIcon name="link" size={14} />
                  {letter.links.length === 1 ? '1 link' : `${letter.links.length} links`}
                </button>
              </li>
            )}
          </ul>
        )}
      </header>
      {children}
      {invitation >= 0 && (
        <Invitation sender={message} file={{ uid, filename: attachments[invitation]?.filename ?? '', index: invitation }} />
      )}
      <AiDraft message={message} />
      {letter ? (
        <MessageFrame html={letter.page} title={subject} pictures={pictures} className={styles.letter} />
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled by keyboard
        <div className={styles.text} tabIndex={0}>
          {text.trim() ? <LinkedText text={text.trim()} /> : '(This message has no plain-text part.)'}
        </div>
      )}
      {letter?.hidesPictures && !pictures && (
        <p className={styles.note}>
          Pictures from elsewhere stay hidden: they tell the sender that you read this.
          <Button small onClick={() => setPictures(true)}>
            Show them
          </Button>
          {fromAddress && (
            <Button
              small
              tone="plain"
              onClick={() => {
                alwaysShowPicturesOf(fromAddress)
                setPictures(true)
              }}
            >
              Always for {fromAddress}
            </Button>
          )}
        </p>
      )}
      {card === 'task' && <MailToTaskDialog message={message} onClose={() => setCard(null)} />}
      {card === 'desk' && (
        <DeskPicker
          anchor={deskButton}
          subject={subject}
          onClose={() => setCard(null)}
          onChoose={(deskId, mode) => void sendMailToDesk(deskId, mode).finally(() => setCard(null))}
        />
      )}
    </section>
  )
}

/** The answer in the user's own voice, until it is taken over or set aside. */
function AiDraft({ message }: { message: MailMessage }) {
  const draft = useMailStore((state) => (state.draftUid === message.uid ? state.replyDraft : null))
  const loading = useMailStore((state) => state.loadingDraft && state.draftUid === message.uid)
  const { replyWhenRead, startCompose } = useMailStore.getState()
  if (loading) return <p className={styles.draft}>Writing a draft in your voice…</p>
  if (!draft) return null
  const setAside = () => useMailStore.setState({ replyDraft: null, draftUid: null })
  const take = async (reply: string) => {
    const answer = await replyWhenRead(false)
    if (!answer) return
    startCompose({ ...answer, text: reply + answer.text, aiDrafted: true })
    setAside()
  }
  return (
    <div className={styles.draft} role="status">
      {!draft.ok && <p>{draft.error}</p>}
      {draft.ok && draft.skip && <p>{draft.skipReason}</p>}
      {draft.ok && !draft.skip && (
        <>
          <p className={styles.words}>{draft.reply}</p>
          {draft.note && <small>{draft.note}</small>}
        </>
      )}
      <div>
        {draft.ok && !draft.skip && (
          <Button tone="soft" small onClick={() => void take(draft.reply)}>
            Use this draft
          </Button>
        )}
        <Button tone="plain" small onClick={setAside}>
          Dismiss
        </Button>
      </div>
    </div>
  )
}
