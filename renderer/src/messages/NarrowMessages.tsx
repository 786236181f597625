// Team chat in a narrow place beside the work: the conversations, or the one that was opened.
import { useState } from 'react'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { useAccountStore } from '../lib/stores/account.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { CompactChatPanel } from './CompactChatPanel.tsx'
import styles from './MessagesView.module.css'
import { OpenThread, SignInToChat, useOpenThread } from './MessagesView.tsx'
import { ChatPanels } from './panels/ChatPanels.tsx'
import { ConversationPane } from './room/ConversationPane.tsx'
import { useMessagingStore } from './store/messagingStore.ts'

export default function NarrowMessages() {
  const isSignedIn = useAccountStore(({ sessionToken }) => sessionToken !== null)
  const [openId, setOpenId] = useState<string | null>(null)
  const open = useMessagingStore((state) => state.conversations.find(({ id }) => id === openId))
  const hasThread = useOpenThread(openId) !== undefined
  // Its own screen shows them already.
  const isOnScreen = useViewStore(({ view }) => view.kind === 'messages')
  if (!isSignedIn) {
    return (
      <div className={styles.alone}>
        <SignInToChat />
      </div>
    )
  }
  return (
    <div className={styles.narrow} data-testid="messages-narrow">
      {open ? (
        <>
          <header>
            <IconButton small icon="arrow_back" label="All conversations" onClick={() => setOpenId(null)} />
          </header>
          {hasThread ? <OpenThread conversation={open} /> : <ConversationPane conversation={open} />}
          {!isOnScreen && <ChatPanels />}
        </>
      ) : (
        <div className={styles.rows}>
          <CompactChatPanel most={100} onOpen={setOpenId} />
        </div>
      )}
    </div>
  )
}
