// Copies what somebody shared into the user's own workspace. It comes from a stranger: only texts and numbers of the known fields are taken.

import { importCustomWidgetContent } from '../../../../shared/customWidgets/content.ts'
import { defaultFieldConfig, isFieldType } from '../../../../shared/fieldTypes.ts'
import { newId } from '../../../../shared/newId.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { DocType } from '../../../../shared/records/document.ts'
import type { NodeDraft } from '../../../../shared/records/node.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { DOCUMENT_KINDS, FILE_KINDS } from '../../../../shared/sharing/bundle.ts'
import { PRIVATE_WIDGET_KINDS, placeholderReasonFor } from '../../../../shared/sharing/privateKinds.ts'
import { api } from '../../lib/api/index.ts'
import { accountFetch } from '../../lib/cloud/accountService.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'

/** A room, a desk, a document, a folder of Files or a file in it. */
export interface ImportedShare {
  rootNodeId: string
  rootKind: 'folder' | 'task' | 'document' | 'docfolder' | 'file'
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

const MOST_WIDGETS = 2000

/** Tables, documents and pictures came along beside the widget that names them; each becomes one of the user's own. */
async function ownContent(widget: Fields, kind: string, deskId: string): Promise<string> {
  const { tableSnapshot, documentSnapshot, picture } = widget
  if (kind === 'table') return isObject(tableSnapshot) ? makeTable(tableSnapshot, deskId) : ''
  if (DOCUMENT_KINDS.has(kind)) {
    if (!isObject(documentSnapshot) || documentSnapshot.docType !== kind || !isObject(documentSnapshot.body)) return ''
    return (await api.documents.create({ docType: kind as DocType, title: text(documentSnapshot.title), body: documentSnapshot.body })).id
  }
  if (kind === 'custom') return importCustomWidgetContent(text(widget.content))
  if (!FILE_KINDS.has(kind)) return text(widget.content)
  const [, type = '', data] = /^data:(image\/(?:png|jpeg|webp));base64,([\w+/=]+)$/.exec(text(picture)) ?? []
  // An id that came alone would name a file of this workspace.
  // A link holds pictures of its files, not the files.
  if (!data) return /^https?:/i.test(text(widget.content)) ? text(widget.content) : ''
  const buffer = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0))
  const name = text(widget.title, 'Picture')
  const originalName = /\.(?:png|jpe?g|webp)$/i.test(name) ? name : `${name}.${type.replace('image/', '')}`
  return `zv-file://${(await api.files.ingestBuffer({ buffer, originalName, mimeType: type })).id}`
}

async function makeTable(snapshot: Fields, taskId: string): Promise<string> {
  const columns = list(snapshot.columns).map(({ id, type, label, options }): TableColumn => {
    const own = list(options).map((option) => ({ id: text(option.id), label: text(option.label), color: text(option.color) || undefined }))
    const known = isFieldType(type) ? type : 'text-short'
    return { id: text(id) || newId(), type: known, label: text(label), config: own.length ? { options: own } : defaultFieldConfig(known) }
  })
  const { id } = await api.tables.create({ taskId, title: text(snapshot.title), schema: { columns } })
  const create = list(snapshot.rows).map(({ cells }) => ({ id: newId(), cells: isObject(cells) ? cells : {} }))
  if (create.length) await api.tables.change(id, { create })
  return id
}

/** Sections come first, so that what stands in one can name it. */
export async function addSharedWidgets(deskId: string, widgets: unknown): Promise<void> {
  const sections = new Map<string, string>()
  const given = list(widgets).slice(0, MOST_WIDGETS)
  const isSection = ({ kind }: Fields) => kind === 'section'
  for (const widget of [...given.filter(isSection), ...given.filter((one) => !isSection(one))]) {
    const kind = text(widget.kind, 'note')
    // An agent would begin to act by itself, with a stranger's instructions.
    const isPrivate = PRIVATE_WIDGET_KINDS.has(kind)
    const created = await useWidgetStore.getState().create({
      taskId: deskId,
      kind: isPrivate ? 'sticky' : kind,
      title: isPrivate ? '' : text(widget.title),
      content: isPrivate ? placeholderReasonFor(kind) : await ownContent(widget, kind, deskId),
      x: number(widget.x, 80),
      y: number(widget.y, 80),
      width: number(widget.width, 280),
      height: number(widget.height, 200),
      color: text(widget.color) || null,
      ...(sections.has(text(widget.parentSectionId)) && { parentSectionId: sections.get(text(widget.parentSectionId)) }),
      ...(text(widget.layout) && { layout: text(widget.layout) }),
    })
    if (isSection(widget) && text(widget.id)) sections.set(text(widget.id), created.id)
  }
}

async function createDocument({ docType, title, name, body }: Fields): Promise<string> {
  if (!DOCUMENT_KINDS.has(text(docType)) || !isObject(body))
    throw new Error('This shared document is missing its contents and cannot be added.')
  return (await api.documents.create({ docType: docType as DocType, title: text(title) || text(name), body })).id
}

async function fillFolder(parentId: string, items: unknown, depth = 0): Promise<void> {
  if (depth > DEEPEST) return
  for (const item of list(items)) {
    if (item.type === 'folder')
      await fillFolder((await api.fileManager.createFolder(parentId, text(item.name, 'Folder'))).id, item.items, depth + 1)
    else await api.fileManager.fileDocument(await createDocument(item), parentId)
  }
}
const DEEPEST = 20

/** What comes into Files. Null for what stands on desks. */
async function copyToFiles(share: Fields, token: string): Promise<ImportedShare | null> {
  const { record } = useUndoStore.getState()
  const label = 'Add to my workspace'
  if (share.kind === 'document') {
    const id = await createDocument(isObject(share.document) ? share.document : {})
    record({ label, undo: async () => void (await api.documents.delete(id)), redo: async () => void (await api.documents.restore(id)) })
    return { rootNodeId: id, rootKind: 'document' }
  }
  if (share.kind !== 'docfolder' && share.kind !== 'file') return null
  const id = share.kind === 'file' ? await fetchFile(share, token) : await makeFolder(share)
  let gone: string[] = []
  record({
    label,
    undo: async () => {
      gone = await api.fileManager.delete(id)
    },
    redo: async () => void (await api.fileManager.restore(gone)),
  })
  if (share.kind === 'docfolder') await fillFolder(id, share.items)
  return { rootNodeId: id, rootKind: share.kind }
}
const makeFolder = async ({ folder }: Fields): Promise<string> =>
  (await api.fileManager.createFolder(null, isObject(folder) ? text(folder.name, 'Shared folder') : 'Shared folder')).id

/** The bytes of a shared file stand beside its link. */
async function fetchFile({ file }: Fields, token: string): Promise<string> {
  const answer = await accountFetch(`/share/${encodeURIComponent(token)}/blob`).catch(() => null)
  if (!answer) throw new Error('the share service could not be reached.')
  if (!answer.ok) throw new Error('the file is no longer there.')
  const { name, mimeType } = isObject(file) ? file : {}
  const buffer = new Uint8Array(await answer.arrayBuffer())
  return (
    await api.files.ingestBuffer({ buffer, originalName: text(name, 'Shared file'), mimeType: text(mimeType) || undefined, parentId: null })
  ).id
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

/** One step to undo. A failure half-way takes back what was made. `token`: of the link, beside which the bytes of a file stand. */
export async function importSharePayload(snapshot: unknown, token = ''): Promise<ImportedShare> {
  const share = unwrap(snapshot)
  const { beginBatch, endBatch } = useUndoStore.getState()
  const before = useUndoStore.getState().past.at(-1)
  beginBatch()
  try {
    const imported = (await copyToFiles(share, token)) ?? (await copy(share))
    endBatch('Add to my workspace')
    return imported
  } catch (error) {
    endBatch('Add to my workspace')
    const { past, undo } = useUndoStore.getState()
    if (past.at(-1) !== before) await undo()
    throw error
  }
}
