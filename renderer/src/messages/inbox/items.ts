// The things in the inbox that come from the service: how they look, and where they lead.
import type { InboxItem } from '../../../../shared/service/accounts.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

/** It waits for a yes or no. */
export const isQuestion = ({ kind }: { kind: string }): boolean => kind === 'contact-request' || kind === 'org-invitation'

const ICONS: Partial<Record<InboxItem['kind'], string>> = {
  'contact-request': 'person_add',
  'org-invitation': 'apartment',
  document: 'article',
}
const CONVERSATIONS: Readonly<Record<string, string>> = { space: 'tag', object: 'desk' }
export const iconOfItem = ({ kind, convKind = '', docType }: Omit<InboxItem, 'kind'> & { kind: string }): string =>
  kind === 'message' ? (CONVERSATIONS[convKind] ?? 'chat') : (docType !== 'folder' && ICONS[kind as InboxItem['kind']]) || 'folder_shared'

export function openLiveItem({ id, docType }: Pick<InboxItem, 'id' | 'docType'>): void {
  const { goLiveDoc, goLiveFolder, goCollaborations } = useViewStore.getState()
  if (docType === 'folder') goLiveFolder(id)
  else if (docType === 'canvas') goCollaborations()
  else goLiveDoc(id)
}
