// One message: who says what when, what hangs on it, and what can be done with it.
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import type { ConversationMember, TeamMessage } from '../../../../shared/service/messages.ts'
import { ProposalCardList } from '../../assistant/index.ts'
import { formatTime } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import type { MenuAction } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { goOnBehind } from '../../lib/services/textField.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { chooseTranslateLanguage, translateLanguages } from '../language.ts'
import { memberName } from '../names.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { MessageAttachmentView } from './MessageAttachmentView.tsx'
import { MessageBodyText } from './MessageBodyText.tsx'
import { MessageFocusButton } from './MessageFocusButton.tsx'
import styles from './message.module.css'
import { useTranslation } from './useTranslation.ts'

export const QUICK_REACTIONS = ['👍', '❤️', '😂', '🎉', '👀', '🙏'] as const

export interface MessageBubbleProps {
  message: TeamMessage
  mine: boolean
  myId: string | undefined
  members: readonly ConversationMember[]
  /** Shown above the messages of others. */
  senderName?: string
  translateLang?: string
  isLanded?: boolean
  onReact(emoji: string): unknown
  onOpenThread?(): unknown
  onEdit?(text: string): unknown
  onDelete?(): unknown
  onTogglePin?(): unknown
  pinned?: boolean
  onCapture?(): unknown
  marked?: WorkItem | null
  children?: ReactNode
}

interface EditBoxProps {
  id: string
  body: string
  onCancel: () => void
  /** Until they are forgotten, the words stand here again the next time. */
  onSave: (text: string, forget: () => void) => void
}

function EditBox({ id, body, onCancel, onSave }: EditBoxProps) {
  const [draft, setDraft, forgetDraft] = useKeptWords(`edit ${id}`, body)
  const cancel = () => {
    forgetDraft()
    onCancel()
  }
  const save = () => {
    const text = draft.trim()
    if (text) onSave(text, forgetDraft)
    else cancel()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      event.stopPropagation()
      cancel()
    }
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    save()
  }
  return (
    <div className={styles.edit}>
      <textarea
        // biome-ignore lint/a11y/noAutofocus: it opens because somebody wants to write in it
        autoFocus
        ref={goOnBehind}
        className="zv-field"
        aria-label="Edit message"
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <footer>
        <small>Enter to save, Esc to cancel</small>
        <Button small tone="plain" onClick={cancel}>
          Cancel
        </Button>
        <Button small onClick={save}>
          Save
        </Button>
      </footer>
    </div>
  )
}

function ReactionButton({ onReact }: { onReact: (emoji: string) => unknown }) {
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <span ref={button as React.RefObject<HTMLSpanElement | null>} className={styles.anchor}>
        <IconButton small icon="add_reaction" label="Add reaction" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)} />
      </span>
      {isOpen && (
        <Popover anchor={button} side="above" label="Reactions" className={styles.palette} onClose={() => setOpen(false)}>
          {QUICK_REACTIONS.map((emoji) => (
            <button
              key={emoji}
              type="button"
              aria-label={`React with ${emoji}`}
              onClick={() => {
                setOpen(false)
                onReact(emoji)
              }}
            >
              {emoji}
            </button>
          ))}
        </Popover>
      )}
    </>
  )
}

/** Its tools stay while the focus is in them, or in the palette that one of them has opened elsewhere in the page. */
const isAtRest = (message: Element, focused: Element | null) =>
  !message.contains(focused) && !message.querySelector('[aria-expanded="true"]')

export function MessageBubble(props: MessageBubbleProps) {
  const { message, mine, myId, members, senderName, translateLang = 'English', onReact, onOpenThread, onEdit, onDelete } = props
  const { onTogglePin, pinned, onCapture, marked = null, isLanded, children } = props
  const { id, conversationId, body, attachment, reactions, replyCount, createdAt, editedAt, deletedAt, proposals } = message
  const myHandle = useAccountStore(({ account }) => account?.handle)
  const [isEditing, setEditing] = useState(false)
  // Ten thousand messages would bring fifty thousand buttons: they come with the pointer or the keyboard.
  const [isAwake, setAwake] = useState(false)
  const article = useRef<HTMLElement>(null)
  useEffect(() => {
    const own = article.current
    // A field that goes away with the focus in it tells nobody that it was left.
    if (own && !isEditing && !own.matches(':hover') && isAtRest(own, document.activeElement)) setAwake(false)
  }, [isEditing])
  const translation = useTranslation(message, translateLang)
  const isDeleted = deletedAt !== null && deletedAt !== undefined

  const rows: MenuAction[] = []
  if (body) {
    const into = (language: string) => ({
      label: language,
      checked: language === translateLang,
      onClick: () => {
        chooseTranslateLanguage(language)
        void translation.translate(language)
      },
    })
    rows.push(
      { label: translation.label, icon: 'translate', disabled: translation.busy, onClick: () => void translation.toggle() },
      { label: 'Translate into', icon: 'public', disabled: translation.busy, children: translateLanguages().map(into) },
    )
  }
  if (mine && onEdit) rows.push({ label: 'Edit', icon: 'edit', onClick: () => setEditing(true) })
  const remove = async () => {
    // Beside "Edit", and nothing brings the words back.
    const question = { title: 'Delete this message?', body: 'It goes for everybody. This cannot be undone.' }
    if (!(await askToConfirm({ ...question, confirmLabel: 'Delete', danger: true }))) return
    if ((await onDelete?.()) === false)
      showNotice({ text: 'The message could not be deleted. Check the connection and try again.', icon: 'warning' }, 8000)
  }
  if (mine && onDelete) rows.push({ label: 'Delete', icon: 'delete', danger: true, onClick: () => void remove() })

  const handle = members.find(({ accountId }) => accountId === message.fromAccount)?.handle
  const notes = [
    !isDeleted && editedAt ? 'edited' : '',
    translation.busy ? 'translating…' : translation.text !== null ? 'translated' : '',
  ].filter(Boolean)
  const time = (
    <time dateTime={new Date(createdAt).toISOString()}>
      {formatTime(createdAt)}
      {notes.map((note) => ` · ${note}`)}
    </time>
  )

  return (
    <article
      ref={article}
      id={`msg-${id}`}
      className={join(styles.message, mine && styles.mine, isLanded && styles.landed, (marked || pinned) && styles.noted)}
      data-testid="message"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard reaches the tools of a message by it
      tabIndex={0}
      onPointerEnter={() => setAwake(true)}
      onPointerLeave={({ currentTarget }) => isAtRest(currentTarget, document.activeElement) && setAwake(false)}
      onFocus={() => setAwake(true)}
      onBlur={({ currentTarget, relatedTarget }) =>
        !currentTarget.matches(':hover') && isAtRest(currentTarget, relatedTarget) && setAwake(false)
      }
    >
      {!mine &&
        (senderName ? (
          <Avatar name={senderName} colour={colourOfPerson(handle || senderName)} named={false} />
        ) : senderName === undefined ? null : (
          <span className={styles.gap} />
        ))}
      <div className={styles.stack}>
        {!mine && senderName && (
          <p className={styles.from}>
            {senderName} {time}
          </p>
        )}
        {isDeleted && <p className={styles.gone}>This message was deleted</p>}
        {isEditing ? (
          <EditBox
            id={id}
            body={body}
            onCancel={() => setEditing(false)}
            onSave={async (text, forget) => {
              setEditing(false)
              if ((await onEdit?.(text)) !== false) return forget()
              showNotice({ text: 'Your change could not be saved. It is there again when you edit the message.', icon: 'warning' }, 8000)
            }}
          />
        ) : (
          <div className={styles.line}>
            {!isDeleted && (
              <div className={styles.content}>
                {body && (
                  <div className={styles.bubble}>
                    {translation.text ?? <MessageBodyText text={body} members={members} myHandle={myHandle} />}
                  </div>
                )}
                {attachment && <MessageAttachmentView conversationId={conversationId} attachment={attachment} />}
              </div>
            )}
            {!isDeleted && (isAwake || marked || pinned) && (
              // biome-ignore lint/a11y/noStaticElementInteractions: its buttons leave the keyboard in what is being written
              <div className={styles.tools} onMouseDown={keepFocus}>
                {isAwake && (mine || !senderName) && time}
                {isAwake && <ReactionButton onReact={onReact} />}
                {isAwake && onOpenThread && <IconButton small icon="reply" label="Reply in thread" onClick={() => onOpenThread()} />}
                {onCapture && (isAwake || marked) && <MessageFocusButton marked={marked} onCapture={() => onCapture()} />}
                {onTogglePin && (isAwake || pinned) && (
                  <IconButton
                    small
                    icon="keep"
                    filled={pinned}
                    on={pinned || undefined}
                    label={pinned ? 'Unpin message' : 'Pin message'}
                    onClick={() => onTogglePin()}
                  />
                )}
                {isAwake && rows.length > 0 && (
                  <IconButton small icon="more_horiz" label="Message actions" onClick={(event) => openMenu(event.currentTarget, rows)} />
                )}
              </div>
            )}
          </div>
        )}
        {reactions.length > 0 && (
          // biome-ignore lint/a11y/noStaticElementInteractions: the same
          <div className={styles.reactions} onMouseDown={keepFocus}>
            {reactions.map(({ emoji, accountIds }) => (
              <button
                key={emoji}
                type="button"
                className={join(myId !== undefined && accountIds.includes(myId) && styles.own)}
                aria-label={`${emoji} ${accountIds.length}`}
                data-tip={accountIds.map((account) => memberName(members.find(({ accountId }) => accountId === account))).join(', ')}
                onClick={() => onReact(emoji)}
              >
                <i>{emoji}</i> {accountIds.length}
              </button>
            ))}
          </div>
        )}
        {!isDeleted && onOpenThread && replyCount > 0 && (
          <button type="button" className={styles.replies} onClick={() => onOpenThread()}>
            <SymbolIcon name="forum" size={14} /> {counted(replyCount, 'reply', 'replies')}
          </button>
        )}
        {!isDeleted && proposals?.length > 0 && (
          <ProposalCardList
            proposals={proposals}
            activeTaskId={null}
            onConsume={(proposalId) => useMessagingStore.getState().consumeProposal(conversationId, id, proposalId)}
          />
        )}
        {children}
      </div>
    </article>
  )
}
