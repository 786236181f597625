// Copies what somebody shared into the user's own workspace. It comes from a stranger: only texts and numbers of the known fields are taken.
import { isObject } from '../../../../shared/records/common.ts'
import type { NodeDraft } from '../../../../shared/records/node.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'

export interface ImportedShare {
  rootNodeId: string
  rootKind: 'folder' | 'task'
}
type Fields = Record<string, unknown>

const text = (value: unknown, fallback = '') => (typeof value === 'string' && value ? value : fallback)
const number = <T>(value: unknown, fallback: T) => (typeof value === 'number' && Number.isFinite(value) ? value : fallback)
const list = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isObject) : [])

function unwrap(given: unknown): Fields {
  const isWrapped = isObject(given) && isObject(given.snapshot) && !('folder' in given || 'task' in given || 'widget' in given)
  const share = isWrapped ? given.snapshot : given
  if (isObject(share) && 'kind' in share) return share
  throw new Error('This share could not be read. It may be from an incompatible version, or the link may have expired.')
}

export async function addSharedWidgets(deskId: string, widgets: unknown): Promise<void> {
  for (const widget of list(widgets)) {
    const kind = text(widget.kind, 'note')
    await useWidgetStore.getState().create({
      taskId: deskId,
      kind,
      title: text(widget.title),
      // The buttons of a macro pad act on this computer: those of a stranger stay behind.
      content: kind === 'streamdeck' ? '' : text(widget.content),
      x: number(widget.x, 80),
      y: number(widget.y, 80),
      width: number(widget.width, 280),
      height: number(widget.height, 200),
      color: text(widget.color) || null,
    })
  }
}

async function copy(share: Fields): Promise<ImportedShare> {
  const sharedFromHandle = text(share.fromHandle).trim() || 'someone'
  const create = (draft: NodeDraft) => useNodeStore.getState().create({ ...draft, sharedFromHandle })
  const copyDesk = async (desk: Fields, parentId: string | null) => {
    const { id } = await create({
      kind: 'task',
      parentId,
      title: text(desk.title, 'Shared task'),
      description: text(desk.description),
      dueDate: number(desk.dueDate, null),
      estimateMinutes: number(desk.estimateMinutes, null),
    })
    await addSharedWidgets(id, desk.widgets)
    return id
  }
  if (share.kind === 'folder') {
    if (!isObject(share.folder)) throw new Error('This shared folder is missing its contents and cannot be added.')
    const { title, description } = share.folder
    const { id } = await create({ kind: 'folder', parentId: null, title: text(title, 'Shared folder'), description: text(description) })
    for (const desk of list(share.tasks)) await copyDesk(desk, id)
    return { rootNodeId: id, rootKind: 'folder' }
  }
  if (share.kind === 'task') {
    if (!isObject(share.task)) throw new Error('This shared task is missing its contents and cannot be added.')
    return { rootNodeId: await copyDesk(share.task, null), rootKind: 'task' }
  }
  const { widget } = share
  if (!isObject(widget)) throw new Error('This shared item is missing its contents and cannot be added.')
  const title = text(widget.title, `Shared ${text(widget.kind, 'note')}`)
  return { rootNodeId: await copyDesk({ title, widgets: [widget] }, null), rootKind: 'task' }
}

/** One step to undo. A failure half-way takes back what was made. */
export async function importSharePayload(snapshot: unknown): Promise<ImportedShare> {
  const share = unwrap(snapshot)
  const { beginBatch, endBatch } = useUndoStore.getState()
  const before = useUndoStore.getState().past.at(-1)
  beginBatch()
  try {
    const imported = await copy(share)
    endBatch('Add to my workspace')
    return imported
  } catch (error) {
    endBatch('Add to my workspace')
    const { past, undo } = useUndoStore.getState()
    if (past.at(-1) !== before) await undo()
    throw error
  }
}
