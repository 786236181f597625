// The newest conversations in a small place, such as a card of the home screen.
import { Badge } from '../lib/kit/Badge.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Row } from '../lib/kit/Row.tsx'
import { useAccountStore } from '../lib/stores/account.ts'
import { useSignInPromptStore } from '../lib/stores/signInPrompt.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { ConversationMark, lastWords } from './list/ConversationList.tsx'
import { conversationTitle } from './names.ts'
import { useMessagingStore } from './store/messagingStore.ts'

const MOST = 12

/** `onOpen`: in place of the screen of messages. */
export function CompactChatPanel({ most = MOST, onOpen }: { most?: number; onOpen?: (id: string) => void }) {
  const isSignedIn = useAccountStore(({ sessionToken }) => sessionToken !== null)
  const conversations = useMessagingStore((state) => state.conversations)
  const listState = useMessagingStore((state) => state.listState)
  const myId = useAccountStore(({ account }) => account?.id)
  if (!isSignedIn) {
    return (
      <>
        <p>Sign in to see your conversations here.</p>
        <Button style={{ alignSelf: 'start', marginTop: 12 }} onClick={() => useSignInPromptStore.getState().requestOpen()}>
          Sign in
        </Button>
      </>
    )
  }
  if (!conversations.length && listState === 'ready') return <p>No conversations yet.</p>
  return conversations.slice(0, most).map((conversation) => (
    <Row
      key={conversation.id}
      lead={<ConversationMark conversation={conversation} myId={myId} />}
      label={conversationTitle(conversation, myId)}
      detail={lastWords(conversation, myId)}
      end={conversation.unreadCount > 0 && <Badge count={conversation.unreadCount} />}
      onClick={() => {
        if (onOpen) onOpen(conversation.id)
        else useViewStore.getState().goMessages()
        void useMessagingStore.getState().openConversation(conversation.id)
      }}
    />
  ))
}
