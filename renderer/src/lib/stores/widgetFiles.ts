// Widgets that live in Files: what the window knows of them, and every change that it makes to them.
import { useEffect } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import type { WidgetFile, WidgetFilePlacement } from '../../../../shared/records/widgetFile.ts'
import { fromWidgetFileRef, toWidgetFileRef, widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { isStandaloneWidgetKind, isWidgetFileKind, widgetFileTypeLabel } from '../../../../shared/widgetFileTypes.ts'
import { api } from '../api/index.ts'
import { fitWidgetToViewport } from '../deskGeometry/newWidget.ts'
import { endWriting } from '../drafts.ts'
import { showNotice } from '../notice/notices.ts'
import { scheduleChangeNotice } from '../storeKit/changeNotice.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'
import { recordUndoWithToast } from '../undo/undo.ts'
import { useViewStore } from '../view/viewStore.ts'
import { findWidgetKind, givenTitle, widgetName } from '../widgetKinds.ts'
import { dropFromView, showAdded } from './addedWidgets.ts'
import { showDocumentName, useDocumentsStore } from './documents.ts'
import { onWidgetChange, setWidgetFileTarget } from './widgetChanges.ts'
import { useWidgetStore, widgetById } from './widgets.ts'

export interface DeskPosition {
  x?: number
  y?: number
  width?: number
  height?: number
}
type FilePatch = Partial<Pick<WidgetFile, 'title' | 'content' | 'color'>>

interface WidgetFileState {
  files: ReadonlyMap<string, WidgetFile>
  load(id: string): Promise<WidgetFile | null>
  create(kind: string, options?: { title?: string; content?: string; parentId?: string | null; open?: boolean }): Promise<WidgetFile | null>
  update(id: string, patch: FilePatch, began?: string): Promise<WidgetFile | null>
  rename(id: string, title: string): Promise<void>
  trash(id: string): Promise<boolean>
  /** How many went to the Trash. */
  trashMany(ids: readonly string[]): Promise<number>
  place(id: string, deskId: string, position?: DeskPosition): Promise<Widget | null>
  createAndPlace(kind: string, deskId: string, position?: DeskPosition): Promise<{ file: WidgetFile; widget: Widget } | null>
  /** Saves a widget of a desk to Files. */
  promote(widgetId: string): Promise<WidgetFile | null>
}

const reasonOf = (error: unknown) => (error instanceof Error && error.message) || 'unknown error'
const isCopyOf = (id: string) => {
  const ref = toWidgetFileRef(id)
  return (widget: Widget) => widget.syncGroupId === ref
}

function placeOf(kind: string, taskId: string, position: DeskPosition) {
  const entry = findWidgetKind(kind)
  const { x, y } = position
  const size = { width: position.width ?? entry?.defaultWidth, height: position.height ?? entry?.defaultHeight }
  const fitted = fitWidgetToViewport({ kind, x, ...size })
  return { taskId, x: fitted.x, y, width: fitted.width, height: fitted.height }
}

async function reloadOpenDesk() {
  const { deskId, loadForTask } = useWidgetStore.getState()
  if (deskId) await loadForTask(deskId, { refresh: true })
}

const forgetListing = (...ids: readonly string[]) => {
  const gone = new Set(ids)
  useDocumentsStore.setState(({ list }) => ({
    list: list.some(({ id }) => gone.has(id)) ? list.filter(({ id }) => !gone.has(id)) : list,
  }))
}

/** The newest write of each file: what the core says to an older one is out of date. */
const writes = new Map<string, number>()
let turn = 0

const layoutKey = (id: string) => `zv-file-layout-${id}`
function readLayout(id: string): string | null {
  const stored = readStored(layoutKey(id))
  return typeof stored === 'string' ? stored : null
}

export const useWidgetFileStore = createWindowStore<WidgetFileState>((set, get) => {
  const put = (file: WidgetFile) =>
    set(({ files }) => ({ files: new Map(files).set(file.id, { ...file, layout: files.get(file.id)?.layout ?? readLayout(file.id) }) }))
  const remember = (file: WidgetFile) => {
    put(file)
    const { id, title, createdAt, updatedAt, kind } = file
    const entry = { id, docType: 'widget' as const, title, archived: false, createdAt, updatedAt, widgetKind: kind }
    useDocumentsStore.setState(({ list }) => ({ list: [entry, ...list.filter((other) => other.id !== id)] }))
  }
  const mirror = (file: WidgetFile, patch: FilePatch) => {
    const isCopy = isCopyOf(file.id)
    const shared = {
      title: file.title,
      ...(patch.content !== undefined && { content: file.content }),
      ...(patch.color !== undefined && { color: file.color }),
    }
    const { widgets } = useWidgetStore.getState()
    if (widgets.some(isCopy))
      useWidgetStore.setState({ widgets: widgets.map((widget) => (isCopy(widget) ? { ...widget, ...shared } : widget)) })
  }
  const trashOne = async (id: string) => {
    for (const widget of useWidgetStore.getState().widgets.filter(isCopyOf(id))) endWriting(widget.id)
    return api.widgetFiles.trash(id)
  }
  /** All at once: one by one each would have a full desk drawn anew. */
  const dropAll = (ids: readonly string[]) => {
    const refs = new Set(ids.map(toWidgetFileRef))
    forgetListing(...ids)
    dropFromView(({ syncGroupId }) => syncGroupId !== null && refs.has(syncGroupId))
  }

  return {
    files: new Map(),

    async load(id) {
      const file = await api.widgetFiles.get(id)
      if (file && !file.trashed) remember(file)
      else if (file) put(file)
      else
        set(({ files }) => {
          const rest = new Map(files)
          rest.delete(id)
          return { files: rest }
        })
      return file
    },

    async create(kind, { title, content, parentId = null, open = true } = {}) {
      if (!isWidgetFileKind(kind)) return null
      const entry = findWidgetKind(kind)
      try {
        const file = await api.widgetFiles.create({ kind, title, content, parentId }, { defaultContent: entry?.defaultContent ?? '' })
        remember(file)
        scheduleChangeNotice()
        if (open) useViewStore.getState().goDocument(file.id)
        return file
      } catch (error) {
        const label = (entry?.label ?? widgetFileTypeLabel(kind)).toLowerCase()
        showNotice({ text: `Could not create the ${label}: ${reasonOf(error)}`, icon: 'error' })
        return null
      }
    },

    async update(id, patch, began = get().files.get(id)?.content) {
      const known = get().files.get(id)
      const title = patch.title?.trim()
      if (known) put({ ...known, ...patch, title: title || known.title, updatedAt: Date.now() })
      const own = ++turn
      writes.set(id, own)
      const file = await api.widgetFiles.update(id, patch, patch.content === undefined ? undefined : began)
      if (!file || writes.get(id) !== own) return file
      writes.delete(id)
      remember(file)
      mirror(file, patch)
      scheduleChangeNotice()
      return file
    },

    async rename(id, title) {
      if (title.trim()) await get().update(id, { title: title.trim() })
    },

    trash: async (id) => (await get().trashMany([id])) > 0,

    async trashMany(given) {
      const trashed: { id: string; title: string; widgetIds: string[] }[] = []
      const desks = new Set<string>()
      let failure: unknown
      for (const id of new Set(given)) {
        try {
          const known = get().files.get(id)
          // The core names a file by its first words some time after they were written.
          const file = known && givenTitle(known.title) ? known : await get().load(id)
          const instances = await api.widgetFiles.instances(id).catch(() => [])
          if (!(await trashOne(id))) continue
          for (const { taskId } of instances) desks.add(taskId)
          trashed.push({ id, title: file ? widgetName(file) : 'Work widget', widgetIds: instances.map((widget) => widget.id) })
        } catch (error) {
          // What is in the Trash already must stay undoable.
          failure ??= error
        }
      }
      const [first] = trashed
      if (!first) {
        if (failure) throw failure
        return 0
      }
      // Before all else: whoever takes it back as soon as it is gone from the screen means this step, not the one before it.
      const many = trashed.length > 1
      const more = desks.size ? ` and removed from ${desks.size} ${desks.size === 1 ? 'desk' : 'desks'}` : ''
      recordUndoWithToast({
        label: many ? `Delete ${trashed.length} work widgets` : `Delete “${first.title}”`,
        toast: `${many ? `${trashed.length} work widgets` : `“${first.title}”`} moved to Trash${more}`,
        toastIcon: 'delete',
        trashed: trashed.map(({ id }) => id),
        async undo() {
          for (const { id, widgetIds } of trashed) {
            // A desk that was taken back to an earlier state, and left that again, has brought back the file alone.
            if ((await api.documents.restore(id)) || !(await api.widgetFiles.get(id))) continue
            for (const widgetId of widgetIds) await api.widgets.restore(widgetId)
          }
          scheduleChangeNotice()
          for (const { id } of trashed) void get().load(id)
          refreshWidgetPlacements()
          await reloadOpenDesk()
        },
        async redo() {
          const gone: string[] = []
          try {
            for (const { id } of trashed) if (await trashOne(id)) gone.push(id)
          } finally {
            dropAll(gone)
          }
          refreshWidgetPlacements()
          scheduleChangeNotice()
        },
      })
      dropAll(trashed.map(({ id }) => id))
      refreshWidgetPlacements()
      await reloadOpenDesk().catch((error: unknown) => console.warn('[desk] it was not read again', error))
      scheduleChangeNotice()
      const { view, back } = useViewStore.getState()
      if (view.kind === 'document' && trashed.some(({ id }) => id === view.documentId)) back()
      if (failure) {
        const left = new Set(given).size - trashed.length
        showNotice({
          text: `${left} work ${left === 1 ? 'widget' : 'widgets'} could not be moved to Trash: ${reasonOf(failure)}`,
          icon: 'error',
        })
      }
      return trashed.length
    },

    async place(id, deskId, position = {}) {
      const file = get().files.get(id) ?? (await get().load(id))
      const widget = await api.widgetFiles.place(id, file ? placeOf(file.kind, deskId, position) : { taskId: deskId, ...position })
      if (!widget) {
        showNotice({ text: 'That work widget file no longer exists.', icon: 'error' })
        return null
      }
      showAdded(widget)
      refreshWidgetPlacements()
      return widget
    },

    async createAndPlace(kind, deskId, position = {}) {
      if (!isStandaloneWidgetKind(kind)) return null
      const defaultContent = findWidgetKind(kind)?.defaultContent ?? ''
      const made = await api.widgetFiles.createAndPlace({ kind }, placeOf(kind, deskId, position), { defaultContent })
      remember(made.file)
      showAdded(made.widget)
      refreshWidgetPlacements()
      return made
    },

    async promote(widgetId) {
      const group = useWidgetStore.getState().widgets.find(({ id }) => id === widgetId)?.syncGroupId
      const file = await api.widgetFiles.promote(widgetId)
      if (!file) {
        showNotice({ text: 'This work widget only works on a desk, so it cannot be saved as a file.', icon: 'info' })
        return null
      }
      remember(file)
      const syncGroupId = toWidgetFileRef(file.id)
      useWidgetStore.setState(({ widgets }) => ({
        widgets: widgets.map((widget) =>
          widget.id === widgetId || (group && widget.syncGroupId === group)
            ? { ...widget, syncGroupId, title: widget.title || file.title }
            : widget,
        ),
      }))
      scheduleChangeNotice()
      refreshWidgetPlacements()
      showNotice({
        text: `Saved to Files as “${file.title}”`,
        icon: 'folder',
        action: { label: 'Open', run: () => useViewStore.getState().goDocument(file.id) },
      })
      return file
    },
  }
})

/** The core keeps how a copy on a desk is shown. For the file itself the window does. */
function showAs(id: string, layout: string | null) {
  writeStored(layoutKey(id), layout)
  useWidgetFileStore.setState(({ files }) => {
    const file = files.get(id)
    return file ? { files: new Map(files).set(id, { ...file, layout }) } : {}
  })
}

setWidgetFileTarget({
  update: async (id, { title, content, color, layout }, began) => {
    if (layout !== undefined) showAs(id, layout)
    const patch = { title, content, color }
    if (Object.values(patch).every((value) => value === undefined)) return null
    const given = Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined))
    return useWidgetFileStore.getState().update(id, given, began)
  },
  remove: (id) => useWidgetFileStore.getState().trash(id),
})

let listing: ReturnType<typeof setTimeout> | undefined
/** Once for all the widgets that one step brings back. */
function listAnewSoon() {
  clearTimeout(listing)
  listing = setTimeout(() => {
    const { refresh } = useDocumentsStore.getState()
    refresh().catch((error: unknown) => console.warn('[files] the files were not read anew', error))
  }, 50)
}

// A change made on a desk is a change of the file, a new widget brings its file along, and desks come and go with both.
onWidgetChange(({ syncGroupId, title: name }, { type, patch }) => {
  if (type === 'loaded' || !syncGroupId) return
  if (type !== 'updated' || (patch && 'syncGroupId' in patch)) refreshWidgetPlacements()
  const { files, load } = useWidgetFileStore.getState()
  const fileId = fromWidgetFileRef(syncGroupId) ?? ''
  const file = files.get(fileId)
  if (type === 'created' && fileId && !file) load(fileId).catch((error: unknown) => console.warn('[files] a new file was not read', error))
  // Whatever undoes a new widget throws its file away too, unless that lies on another desk.
  if (fileId && type === 'removed')
    api.widgetFiles.get(fileId).then(
      (left) => (!left || left.trashed) && forgetListing(fileId),
      (error: unknown) => console.warn('[files] a file was not looked for', error),
    )
  if (fileId && type === 'restored' && !useDocumentsStore.getState().list.some(({ id }) => id === fileId)) listAnewSoon()
  if (type === 'updated') showDocumentName(fileId, name.trim())
  if (type !== 'updated' || !file || !patch) return
  const { content = file.content, color = file.color, title } = patch
  const next = { ...file, content, color, title: title?.trim() || file.title }
  useWidgetFileStore.setState(({ files }) => ({ files: new Map(files).set(file.id, next) }))
})

export interface ResolvedWidget {
  widget: Widget
  /** Where changes go: the widget's id, or the reference of the file. */
  writeId: string
  isFile: boolean
}

/** For whatever works on a widget of the open desk as well as on one that is only a file. */
export async function resolveWidgetRef(idOrRef: string): Promise<ResolvedWidget | null> {
  if (!idOrRef) return null
  const widget = useWidgetStore.getState().widgets.find(({ id }) => id === idOrRef)
  if (widget) return { widget, writeId: widget.id, isFile: false }
  try {
    const file = await api.widgetFiles.get(fromWidgetFileRef(idOrRef) ?? idOrRef)
    return file && { widget: widgetFromWidgetFile(file), writeId: toWidgetFileRef(file.id), isFile: true }
  } catch {
    return null
  }
}

/** As it is now, whether its desk is open, another one, or none: widgets are also used in Files and at home. */
export async function storedWidget(id: string): Promise<Widget | null> {
  return widgetById(id) ?? (fromWidgetFileRef(id) ? ((await resolveWidgetRef(id))?.widget ?? null) : api.widgets.get(id))
}

/** The file that a widget of a desk shows; null for one of its own. */
export async function fileOfWidget({ syncGroupId }: Pick<Widget, 'syncGroupId'>): Promise<WidgetFile | null> {
  const id = fromWidgetFileRef(syncGroupId)
  if (!id) return null
  const file = useWidgetFileStore.getState().files.get(id) ?? (await api.widgetFiles.get(id))
  return file && !file.trashed ? file : null
}

// The desks each file is on. Many rows of a list ask at once, so that they are answered together.
const usePlacements = createWindowStore<{ placements: ReadonlyMap<string, readonly WidgetFilePlacement[]> }>(() => ({
  placements: new Map(),
}))
const watched = new Map<string, number>()
let wanted = new Set<string>()

function ask(ids: Iterable<string>) {
  const isFirst = !wanted.size
  for (const id of ids) wanted.add(id)
  if (isFirst && wanted.size) queueMicrotask(fetchPlacements)
}

async function fetchPlacements() {
  const ids = [...wanted]
  wanted = new Set()
  const found = await api.widgetFiles.placements(ids).catch(() => null)
  if (!found) return
  usePlacements.setState(({ placements }) => {
    const next = new Map(placements)
    for (const id of ids) next.set(id, found[id] ?? [])
    return { placements: next }
  })
}

export const refreshWidgetPlacements = () => ask(watched.keys())

/** As far as somebody has asked for them: a list of files, or the header of a widget. */
export const placementsOfFile = (fileId: string): readonly WidgetFilePlacement[] => usePlacements.getState().placements.get(fileId) ?? []

/** Undefined until the answer is there. */
export function useWidgetFilePlacements(fileId: string | null | undefined): readonly WidgetFilePlacement[] | undefined {
  useEffect(() => {
    if (!fileId) return
    watched.set(fileId, (watched.get(fileId) ?? 0) + 1)
    ask([fileId])
    return () => {
      const left = (watched.get(fileId) ?? 1) - 1
      if (left) watched.set(fileId, left)
      else watched.delete(fileId)
    }
  }, [fileId])
  return usePlacements((state) => state.placements.get(fileId ?? ''))
}
