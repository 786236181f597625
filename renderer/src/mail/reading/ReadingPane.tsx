// The open message and what can be done with it.
import { useMemo, useRef, useState } from 'react'
import type { MailMessage } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { fullMailDate } from '../dates.ts'
import { DeskPicker } from '../organise/DeskPicker.tsx'
import { MailToTaskDialog } from '../organise/MailToTaskDialog.tsx'
import { sendMailToDesk } from '../organise/sendMailToDesk.ts'
import { useMailStore } from '../store/mailStore.ts'
import { MessageFrame, readLetter } from './MessageFrame.tsx'
import styles from './reading.module.css'

export function ReadingPane() {
  const open = useMailStore((state) => state.open)
  const openUid = useMailStore((state) => state.openUid)
  const loading = useMailStore((state) => state.loadingOpen)
  if (open && open.uid === openUid) return <Message key={open.uid} message={open} />
  if (loading && openUid !== null) {
    return (
      <section className={styles.pane}>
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

type Card = 'task' | 'desk' | null
function Message({ message }: { message: MailMessage }) {
  const { replyWhenRead, startCompose, suggestReply, archive, closeMessage } = useMailStore.getState()
  const [card, setCard] = useState<Card>(null)
  const deskButton = useRef<HTMLButtonElement>(null)
  const { uid, subject, fromName, fromAddress, to, date, text, html, attachments } = message
  const letter = useMemo(() => (html ? readLetter(html) : null), [html])
  const answer = async (all: boolean) => {
    const draft = await replyWhenRead(all)
    if (draft) startCompose(draft)
  }
  const many = new Set([...message.toAddresses, ...message.ccAddresses]).size > 1
  const openLink = (address: string) => void api.files.openExternal(address)

  return (
    <section className={styles.pane} aria-label={subject} data-testid="mail-message">
      <header className={styles.head}>
        <div className={styles.tools}>
          <Button icon="reply" onClick={() => void answer(false)}>
            Reply
          </Button>
          {many && (
            <Button tone="plain" icon="reply_all" onClick={() => void answer(true)}>
              Reply all
            </Button>
          )}
          <span className={styles.gap} />
          <IconButton icon="auto_awesome" label="Draft a reply with AI" onClick={() => void suggestReply(message)} />
          <IconButton icon="add_task" label="Make a task from this email" onClick={() => setCard('task')} />
          <IconButton ref={deskButton} icon="desk" label="Put on a desk" onClick={() => setCard('desk')} />
          <IconButton icon="archive" label="Archive" onClick={() => void archive(uid)} />
          <IconButton icon="close" label="Close" onClick={closeMessage} />
        </div>
        <h2>{subject}</h2>
        <p>
          <strong>{fromName}</strong> {fromAddress && fromAddress !== fromName && <span>{fromAddress}</span>}
          <time>{fullMailDate(date)}</time>
        </p>
        {to && <p className={styles.to}>to {to}</p>}
        {(attachments.length > 0 || (letter?.links.length ?? 0) > 0) && (
          <ul className={styles.parts}>
            {attachments.map(({ filename, size }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two attachments may have one name
              <li key={at}>
                <SymbolIcon name="attach_file" size={14} />
                {filename} <small>{Math.max(1, Math.round(size / 1024)).toLocaleString()} KB</small>
              </li>
            ))}
            {letter && letter.links.length > 0 && (
              <li>
                <button
                  type="button"
                  onClick={(event) =>
                    openMenu(
                      event.currentTarget,
                      letter.links.map(({ address, label }) => ({
                        label: label === address ? address : `${label} — ${address.replace(/^https?:\/\//, '')}`,
                        icon: address.startsWith('mailto:') ? 'mail' : 'open_in_new',
                        onClick: () => openLink(address),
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
      <AiDraft message={message} />
      {letter ? (
        <MessageFrame html={letter.page} title={subject} className={styles.letter} />
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled by keyboard
        <div className={styles.text} tabIndex={0}>
          {text.trim() || '(This message has no plain-text part.)'}
        </div>
      )}
      {letter?.hidesPictures && (
        <p className={styles.note}>Pictures from elsewhere stay hidden: they tell the sender that you read this.</p>
      )}
      {card === 'task' && <MailToTaskDialog message={message} onClose={() => setCard(null)} />}
      {card === 'desk' && (
        <DeskPicker
          anchor={deskButton}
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
