// The way from a document to the team's conversation about it.
import { IconButton } from '../kit/IconButton.tsx'
import { useAccountStore } from '../stores/account.ts'
import { objectChat } from './objectChat.ts'

/** Without an account there is nobody to talk to. */
export function DocumentChatButton({ id, title }: { id: string; title: string }) {
  const isSignedIn = useAccountStore(({ sessionToken }) => sessionToken !== null)
  if (!isSignedIn) return null
  return <IconButton icon="forum" label="Chat about this document" onClick={() => objectChat()?.('document', id, title || 'Document')} />
}
