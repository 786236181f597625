// Team chat: the conversations at the left, the open one in the middle, a thread at the right.
import { useEffect } from 'react'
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
    <EmptyState
      icon="forum"
      title="Talk beside your work"
      action={<Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>}
    >
      Sign in to write with others. Everything else works without an account.
    </EmptyState>
  )
}

export default function MessagesView() {
  const isSignedIn = useAccountStore(({ sessionToken }) => sessionToken !== null)
  const conversations = useMessagingStore((state) => state.conversations)
  const activeId = useMessagingStore((state) => state.activeId)
  const threadId = useMessagingStore((state) => state.activeThreadId)
  const parent = useMessagingStore((state) => activeId && threadId && state.messagesByConv[activeId]?.find(({ id }) => id === threadId))
  const myId = useAccountStore(({ account }) => account?.id)
  const marked = useMarkedMessages()
  const active = conversations.find(({ id }) => id === activeId)
  const first = conversations[0]?.id

  // The latest conversation stands open, as in a book that was left open.
  useEffect(() => {
    if (!useMessagingStore.getState().activeId && first) void useMessagingStore.getState().openConversation(first)
  }, [first])

  if (!isSignedIn) {
    return (
      <div className={styles.alone}>
        <SignInToChat />
      </div>
    )
  }
  return (
    <div className={styles.frame} data-testid="messages">
      <div className={join(styles.messages, active && parent && styles.withThread)}>
        <ConversationList />
        {active ? <ConversationPane conversation={active} /> : <div />}
        {active && parent && (
          <ThreadPanel
            key={parent.id}
            parentId={parent.id}
            parent={parent}
            myId={myId}
            members={active.members}
            onCapture={(message) => captureMessageToFocus(message, active)}
            markedFor={(id) => marked.get(id) ?? null}
          />
        )}
      </div>
      <ChatPanels />
    </div>
  )
}
