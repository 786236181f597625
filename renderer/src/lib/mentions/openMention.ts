// Goes to what a mention names.
import { type Mention, parseMentionAddress } from '../../../../shared/mentions/mentions.ts'
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'
import { showOnDesk } from '../services/showOnDesk.ts'
import { useDocumentsStore } from '../stores/documents.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useViewStore } from '../view/viewStore.ts'

type Target = Pick<Mention, 'kind' | 'id' | 'taskId'>

export const canOpenMention = ({ kind, taskId }: Target): boolean =>
  ['desk', 'room', 'document', 'file', 'folder'].includes(kind) || (kind === 'widget' && !!taskId)

function openDesk(taskId: string) {
  useNodeStore.getState().setActive(taskId)
  useViewStore.getState().goTask(taskId)
}

/** Tables are mentioned like documents, and have no screen of their own: they stand on a desk. */
async function openDocument(id: string) {
  const isKnown = useDocumentsStore.getState().list?.some((document) => document.id === id)
  const tables = isKnown ? [] : await api.widgets.listByKind('table')
  const named = tables.filter(({ content }) => content === id)
  const table = named.find(({ archived }) => !archived) ?? named[0]
  if (table) showOnDesk(table.taskId, table.id)
  else useViewStore.getState().goDocument(id)
}

export function openMention({ kind, id, taskId }: Target) {
  const { goDesks, goDocuments, goFiles } = useViewStore.getState()
  if (kind === 'desk') openDesk(id)
  else if (kind === 'room') goDesks(id)
  else if (kind === 'document' && id)
    openDocument(id).catch(() => showNotice({ text: 'This could not be opened. Please try again.', icon: 'error' }, 8000))
  else if (kind === 'document') goDocuments()
  else if (kind === 'file') goFiles({ entryId: id })
  else if (kind === 'folder') goFiles({ folderId: id })
  else if (kind === 'widget' && taskId) {
    showOnDesk(taskId, id)
  }
}

/** False for an address that is no mention: the caller treats it as any other link. */
export function openMentionAddress(address: string): boolean {
  const target = parseMentionAddress(address)
  if (target) openMention(target)
  return !!target
}
