// Keeps what an answer cites at hand, after the conversation has moved on.
import type { CitedSource } from '../../../../shared/assistant/types.ts'
import { api } from '../../lib/api/index.ts'
import type { MenuAction } from '../../lib/menu/items.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { sourceLook, sourceTarget } from '../answer/sources.ts'
import { type PinnedItem, usePinTrayStore } from './pinTrayStore.ts'

type Place = Pick<PinnedItem, 'kind' | 'refId' | 'deskId' | 'url'>

/** Null for what the tray could not open again. */
async function placeOf(source: CitedSource): Promise<Place | null> {
  const target = sourceTarget(source)
  if (target?.kind === 'document' || target?.kind === 'desk') return { kind: target.kind, refId: target.id }
  if (target?.kind === 'url') return { kind: 'link', url: target.url }
  if (target?.kind !== 'widget') return null
  const widget = await api.widgets.get(target.id).catch(() => null)
  return widget?.taskId ? { kind: 'widget', refId: widget.id, deskId: widget.taskId } : null
}

const PINNABLE = ['document', 'desk', 'url', 'widget']
const idOf = ({ docType, docId }: CitedSource) => `${docType}:${docId}`

async function pinSource(source: CitedSource) {
  const place = await placeOf(source)
  if (!place) return showNotice({ text: 'This is on no desk any more, so it cannot be pinned.', icon: 'info' }, 6000)
  usePinTrayStore.getState().pin({ id: idOf(source), title: source.title, source: sourceLook(source.docType).place, ...place })
  showNotice({ text: `Pinned “${source.title}”. It waits at the lower left.`, icon: 'keep' }, 6000)
}

export function pinItemsOf(source: CitedSource): MenuAction[] {
  const { items, unpin } = usePinTrayStore.getState()
  if (items.some(({ id }) => id === idOf(source)))
    return [{ label: 'Remove from pins', icon: 'keep_off', onClick: () => unpin(idOf(source)) }]
  return PINNABLE.includes(sourceTarget(source)?.kind ?? '')
    ? [{ label: 'Pin for later', icon: 'keep', onClick: () => pinSource(source) }]
    : []
}
