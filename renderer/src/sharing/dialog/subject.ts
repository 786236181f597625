// How the dialog speaks of what is shared, and in whose name.
import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import { useAccountStore } from '../../lib/stores/account.ts'

const NOUNS: Readonly<Record<ShareSubject['kind'], string>> = {
  folder: 'room',
  task: 'desk',
  widget: 'widget',
  document: 'document',
  docfolder: 'folder',
  file: 'file',
}
export const nounOf = (kind: ShareSubject['kind']) => NOUNS[kind]
export const isGone = (kind: ShareSubject['kind']) => `That ${nounOf(kind)} is no longer in the workspace.`

export const NOT_PUBLISHED = 'The link could not be published. Check your connection and try again.'

/** The user's own name for others; none while nobody is signed in. */
export function senderHandle(): string | undefined {
  const { account } = useAccountStore.getState()
  return account?.handle || account?.email.split('@')[0] || undefined
}
