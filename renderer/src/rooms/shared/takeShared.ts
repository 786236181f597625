// Takes what somebody shared into the user's own workspace, and opens it there.
import type { SharedItem } from '../../../../shared/records/desk.ts'
import { api } from '../../lib/api/index.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { openDesk } from '../nodeList.tsx'
import { importSharePayload } from './importShare.ts'

/** Fails with a whole sentence, and then the item is still among those that others shared. */
export async function takeSharedItem({ id, snapshot, token }: SharedItem): Promise<void> {
  const ready = openWhenReady()
  const { rootNodeId, rootKind } = await importSharePayload(snapshot, token)
  await api.shares.removeInbox(id)
  await Promise.all([useNodeStore.getState().refresh(), useDocumentsStore.getState().refresh()])
  const { goRoom, goDocument, goFiles } = useViewStore.getState()
  ready('What was shared with you is in your own workspace.', () => {
    if (rootKind === 'task') openDesk(rootNodeId)
    if (rootKind === 'folder') goRoom(rootNodeId)
    if (rootKind === 'document') goDocument(rootNodeId)
    if (rootKind === 'docfolder') goFiles({ folderId: rootNodeId })
    if (rootKind === 'file') goFiles({ entryId: rootNodeId })
  })
}
