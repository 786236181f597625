// Team chat: the conversations at the left, the open one in the middle, a thread at the right.
import { useEffect } from 'react'
import type { TeamConversation } from '../../../shared/service/messages.ts'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { join } from '../lib/kit/join.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useSignInPromptStore } from '../lib/stores/signInPrompt.ts'
import { ConversationList } from './list/ConversationList.tsx'
import styles from './MessagesView.module.css'
import { captureMessageToFocus } from './message/captureMessage.ts'
import { ChatPanels } from './panels/ChatPanels.tsx'
import { ConversationPane } from './room/ConversationPane.tsx'
import { useMarkedMessages } from './room/MessageList.tsx'
import { useMessagingStore } from './store/messagingStore.ts'
import { ThreadPanel } from './thread/ThreadPanel.tsx'

export function SignInToChat() {
  return (
    <div className={styles.alone}>
      <EmptyState
        icon="forum"
        title="Talk beside your work"
        action={<Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>}
      >
        Sign in to write with others. Everything else works without an account.
      </EmptyState>
    </div>
  )
}

/** The thread that is open in the conversation, if any. */
export function OpenThread({ conversation }: { conversation: TeamConversation }) {
  const { id, members } = conversation
  const parent = useOpenThread(id)
  const myId = useAccountStore(({ account }) => account?.id)
  const marked = useMarkedMessages()
  if (!parent) return null
  return (
    <ThreadPanel
      key={parent.id}
      parentId={parent.id}
      parent={parent}
      myId={myId}
      members={members}
      onCapture={(message) => captureMessageToFocus(message, conversation)}
      markedFor={(id) => marked.get(id) ?? null}
    />
  )
}
export const useOpenThread = (conversationId: string | null) =>
  useMessagingStore(({ activeThreadId, messagesByConv }) =>
    conversationId && activeThreadId ? messagesByConv[conversationId]?.find(({ id }) => id === activeThreadId) : undefined,
  )

export default function MessagesView() {
  const isSignedIn = useAccountStore(({ sessionToken }) => sessionToken !== null)
  const conversations = useMessagingStore((state) => state.conversations)
  const activeId = useMessagingStore((state) => state.activeId)
  const hasThread = useOpenThread(activeId) !== undefined
  const active = conversations.find(({ id }) => id === activeId)
  const first = conversations[0]?.id

  // The latest conversation stands open, as in a book that was left open.
  useEffect(() => {
    if (!useMessagingStore.getState().activeId && first) void useMessagingStore.getState().openConversation(first)
  }, [first])

  if (!isSignedIn) {
    return <SignInToChat />
  }
  return (
    <div className={styles.frame} data-testid="messages">
      <div className={join(styles.messages, active && hasThread && styles.withThread)}>
        <ConversationList />
        {active ? <ConversationPane conversation={active} /> : <div />}
        {active && hasThread && <OpenThread conversation={active} />}
      </div>
      <ChatPanels />
    </div>
  )
}
