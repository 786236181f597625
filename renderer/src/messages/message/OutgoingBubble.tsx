// A message on its way: there at once, paler until it has arrived, and kept when it has not.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { previewOf } from '../names.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import type { Outgoing } from '../store/state.ts'
import { MessageAttachmentView } from './MessageAttachmentView.tsx'
import styles from './message.module.css'

export function OutgoingBubble({ message }: { message: Outgoing }) {
  const { id, conversationId, text, attachment, state, refusal } = message
  const isFailed = state === 'failed'
  const { sendAgain, discard } = useMessagingStore.getState()
  return (
    <article className={join(styles.message, styles.mine)} data-testid="message" data-state={state}>
      <div className={styles.stack}>
        <div className={join(styles.bubble, isFailed ? styles.failedBubble : styles.unsent)}>
          {attachment && attachment.kind !== 'file' && <MessageAttachmentView conversationId={conversationId} attachment={attachment} />}
          {text || (attachment?.kind === 'file' && previewOf({ body: '', attachment, deletedAt: null }))}
        </div>
        {isFailed && (
          <p className={styles.failed} role="status">
            <SymbolIcon name="error" size={14} filled /> Not sent. {refusal ?? 'It is kept here.'}
            <button type="button" onClick={() => sendAgain(id)}>
              Try again
            </button>
            <button type="button" onClick={() => discard(id)}>
              Delete
            </button>
          </p>
        )}
      </div>
    </article>
  )
}
