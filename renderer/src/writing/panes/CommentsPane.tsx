// What people say about passages of a document.
import { type KeyboardEvent, useRef, useState } from 'react'
import type { FileComment } from '../../../../bridge/families/office.ts'
import { formatTimeOrDay } from '../../../../shared/dates.ts'
import { Avatar } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { goOnBehind } from '../../lib/services/textField.ts'
import { CommentWords, useHandleList } from '../comments/handles.tsx'
import styles from './panes.module.css'

export interface DocReply {
  id: string
  author: string
  /** As at their caret and in the head of the document. */
  colour?: string
  createdAt: number
  body: string
  you: boolean
}
export interface DocThread extends DocReply {
  resolved: boolean
  /** Such as "B4" or "Slide 3". */
  where?: string
  replies: readonly DocReply[]
  /** From before the document was shared: only its author sees it. */
  isPrivate?: boolean
}
export interface DocCommenting {
  threads: readonly DocThread[]
  /** Without it everybody may: one's own documents need no account. */
  canComment?: boolean
  onSignIn?: () => void
  onAdd: () => void
  /** False when it was not stored. */
  onReply: (threadId: string, text: string) => Promise<boolean>
  onJump: (commentId: string) => void
  onResolve?: (threadId: string, resolved: boolean) => void
  /** Those of a file whose text has just come in, between two places. Without it they are left out. */
  onFile?: (comments: readonly FileComment[], place: { from: number; to: number }) => Promise<void>
  /** Lets the others read a private one. */
  onShare?: (threadId: string) => void
  /** Only of what this person has written. */
  onDelete?: (commentId: string) => void
  /** What to do where there is no comment yet. */
  hint?: string
}

function Said({ author, colour, createdAt, body }: DocReply) {
  const name = author || 'You'
  return (
    <>
      <header>
        <Avatar name={name} {...(colour && { colour })} />
        {name}
        <time dateTime={new Date(createdAt).toISOString()}>{formatTimeOrDay(createdAt)}</time>
      </header>
      <CommentWords text={body} />
    </>
  )
}

/** An answer that was begun is there again after a crash, and when the field was left. */
function ReplyField({ threadId, onReply, onDone }: { threadId: string; onReply: DocCommenting['onReply']; onDone: () => void }) {
  const [text, setText, forget] = useKeptWords(`reply ${threadId}`, '')
  const [isSending, setSending] = useState(false)
  const newest = useRef(text)
  newest.current = text
  const people = useHandleList(text, setText)
  const end = () => {
    forget()
    onDone()
  }
  const send = async () => {
    const reply = text.trim()
    if (!reply || isSending) return
    setSending(true)
    const isStored = await onReply(threadId, reply)
    setSending(false)
    // What was written meanwhile is the next one.
    if (isStored && newest.current === text) end()
    else if (isStored) setText((now) => (now.startsWith(text) ? now.slice(text.length).trimStart() : now))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (people.onKeyDown(event)) return
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) void send()
    if (event.key === 'Escape') onDone()
  }
  return (
    <div className={styles.write}>
      {people.list}
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for it
        autoFocus
        ref={goOnBehind}
        className="zv-field"
        aria-label="Reply"
        placeholder="Reply"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <Button small tone="plain" onClick={end}>
        Cancel
      </Button>
      <Button small disabled={!text.trim() || isSending} onClick={() => void send()}>
        Reply
      </Button>
    </div>
  )
}

export function CommentsPane({ commenting }: { commenting: DocCommenting | undefined }) {
  const [replyTo, setReplyTo] = useState<string | null>(null)
  if (!commenting) {
    return (
      <EmptyState icon="comment" title="No comments here">
        Open the document from Documents to read and write comments.
      </EmptyState>
    )
  }
  const { threads, canComment = true, onSignIn, onAdd, onReply, onJump, onResolve, onShare, onDelete, hint } = commenting
  return (
    <div className={styles.comments}>
      {!threads.length && (
        <EmptyState icon="comment" title="No comments yet">
          {hint ?? 'Select some words and say what you think of them.'}
        </EmptyState>
      )}
      {threads.map((thread) => (
        <article key={thread.id} className={join(styles.thread, thread.resolved && styles.resolved)}>
          {/* biome-ignore lint/a11y/useSemanticElements: it holds paragraphs */}
          <div
            role="button"
            tabIndex={0}
            onClick={() => onJump(thread.id)}
            onKeyDown={(event) => event.key === 'Enter' && onJump(thread.id)}
          >
            {thread.isPrivate && <small>Only you see this</small>}
            {thread.where && <small>{thread.where}</small>}
            <Said {...thread} />
          </div>
          {thread.replies.map((reply) => (
            <div key={reply.id} className={styles.reply}>
              <Said {...reply} />
              {onDelete && reply.you && !thread.isPrivate && (
                <Button small tone="plain" onClick={() => onDelete(reply.id)}>
                  Delete
                </Button>
              )}
            </div>
          ))}
          {thread.isPrivate && onShare && (
            <footer>
              <Button small tone="plain" onClick={() => onShare(thread.id)}>
                Share this comment
              </Button>
            </footer>
          )}
          {!thread.isPrivate && replyTo === thread.id && (
            <ReplyField threadId={thread.id} onReply={onReply} onDone={() => setReplyTo(null)} />
          )}
          {!thread.isPrivate && replyTo !== thread.id && (
            <footer>
              {canComment && !thread.resolved && (
                <Button small tone="plain" onClick={() => setReplyTo(thread.id)}>
                  Reply
                </Button>
              )}
              {onResolve && (
                <Button small tone="plain" onClick={() => onResolve(thread.id, !thread.resolved)}>
                  {thread.resolved ? 'Reopen' : 'Resolve'}
                </Button>
              )}
              {onDelete && thread.you && (
                <Button small tone="plain" onClick={() => onDelete(thread.id)}>
                  Delete
                </Button>
              )}
            </footer>
          )}
        </article>
      ))}
      <div className={styles.add}>
        {canComment ? (
          <Button icon="add_comment" onMouseDown={(event) => event.preventDefault()} onClick={onAdd}>
            Add a comment
          </Button>
        ) : (
          onSignIn && <Button onClick={onSignIn}>Sign in to comment</Button>
        )}
      </div>
    </div>
  )
}
