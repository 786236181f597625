// The documents of the active organisation without their bodies, and the one that is open in a full-screen editor.
import type { DocType, Document, DocumentMeta } from '../../../../shared/records/document.ts'
import { api } from '../api/index.ts'
import {
  type ConflictChoice,
  DocumentSaver,
  type NewBody,
  type SaverState,
  setCopyHandlers,
  settleDocument,
} from '../documentSaver/documentSaver.ts'
import { showNewerBody } from '../documents/newerBody.ts'
import { scheduleChangeNotice } from '../storeKit/changeNotice.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { emitDocumentAttrs, emitDocumentCreate, emitDocumentDelete } from '../storeKit/syncEmitter.ts'
import { noteLeftTrash, recordUndoWithToast } from '../undo/undo.ts'
import { useViewStore } from '../view/viewStore.ts'
import { onOrgSwitch } from './organisations.ts'

export interface GenerateRequest {
  docType: DocType
  prompt: string
  audience?: string
}
export type CreateResult = { ok: true; id: string } | { ok: false; error: string; needsApiKey?: boolean }
export type ImportResult = { ok: true; id: string } | { ok: false; error: string } | { ok: false; canceled: true }

interface DocumentsState {
  list: DocumentMeta[]
  trashed: DocumentMeta[]
  /** Its body is the one last opened or written; what is being typed is with the editor. */
  active: Document | null
  /** Asked for, and not there. */
  missing: string | null
  loadingList: boolean
  saving: boolean
  saveError: boolean
  conflict: { id: string; theirs: Document } | null
  /** Rises when another body takes the place of the open one: editors start anew with it. */
  bodyEpoch: number
  refresh(): Promise<void>
  refreshTrashed(): Promise<void>
  open(id: string): Promise<void>
  /** Writes what is pending without making the caller wait. */
  close(): void
  /** Takes the body, or what reads it. Editors name their document, since another may have been opened meanwhile. */
  saveBody(body: NewBody, id?: string): void
  resolveConflict(choice: ConflictChoice): Promise<void>
  createBlank(docType: DocType, title?: string): Promise<Document>
  createWithAI(request: GenerateRequest): Promise<CreateResult>
  importMap(): Promise<ImportResult>
  rename(title: string): Promise<void>
  renameById(id: string, title: string): Promise<void>
  remove(id: string): Promise<void>
  restore(id: string): Promise<void>
  purge(id: string): Promise<void>
}

const removed = new Set<(id: string, isBack: boolean) => void>()
/** Told of each that somebody puts into the trash here, or takes out of it. Returns what ends it. */
export function onDocumentRemoved(run: (id: string, isBack: boolean) => void): () => void {
  removed.add(run)
  return () => void removed.delete(run)
}

/** Tabs and lists call a document by its new name at once, wherever it was given. */
export function showDocumentName(id: string, title: string): void {
  const { list } = useDocumentsStore.getState()
  if (!title || !list.some((entry) => entry.id === id && entry.title !== title)) return
  useDocumentsStore.setState({ list: list.map((entry) => (entry.id === id ? { ...entry, title } : entry)) })
}

const BLANK_TITLES: Partial<Record<DocType, string>> = {
  doc: 'Untitled document',
  sheet: 'Untitled sheet',
  slides: 'Untitled deck',
  design: 'Untitled design',
  draw: 'Untitled artwork',
}

/** Also of documents just closed, whose editors may still report a last change. */
const savers = new Map<string, DocumentSaver>()
/** Whose new title is on its way to the core. */
const renaming = new Set<string>()
const CLOSED = { active: null, missing: null, saving: false, saveError: false, conflict: null }

export const useDocumentsStore = createWindowStore<DocumentsState>((set, get) => {
  const isActive = (id: string) => get().active?.id === id
  const patchActive = (id: string, patch: Partial<Document>) => {
    const { active } = get()
    if (active?.id === id) set({ active: { ...active, ...patch } })
  }

  const show = (document: Document) => {
    savers.set(
      document.id,
      new DocumentSaver(document, {
        onState({ saving, failed, conflict }: SaverState) {
          if (isActive(document.id)) set({ saving, saveError: failed, conflict: conflict && { id: document.id, theirs: conflict } })
        },
        onSaved(stored) {
          const { body, bodyRev, updatedAt, title } = stored
          // An unnamed document is given a title from its text as it grows.
          const isTitled = !renaming.has(stored.id)
          patchActive(stored.id, { body, bodyRev, updatedAt, ...(isTitled && { title }) })
          const isStale = get().list.some((entry) => entry.id === stored.id && entry.title !== title)
          if (isTitled && isStale) set({ list: get().list.map((entry) => (entry.id === stored.id ? { ...entry, title } : entry)) })
          scheduleChangeNotice()
        },
        onMerged(body, shown) {
          if (!isActive(document.id)) return
          patchActive(document.id, { body })
          // An editor that can take it in keeps caret and steps; any other begins anew with it.
          if (!showNewerBody(document.id, { body, shown })) set({ bodyEpoch: get().bodyEpoch + 1 })
        },
      }),
    )
    set({ ...CLOSED, active: document })
  }
  const closeSaver = (id: string | undefined) => void (id !== undefined && savers.get(id)?.close())

  let asked = 0
  let hearsChanges = false
  const hearChanges = () => {
    if (hearsChanges) return
    hearsChanges = true
    api.documents.onChanged((id, bodyRev) => void takeChange(id, bodyRev))
  }
  /** Somebody else wrote the open document. Without own changes the editor simply shows it. */
  const takeChange = async (id: string, bodyRev: number) => {
    const saver = savers.get(id)
    const isNews = () => isActive(id) && saver === savers.get(id) && !!saver?.isClean && bodyRev > saver.revision
    if (!isNews()) return
    const stored = await api.documents.get(id)
    if (!stored || !isNews()) return
    const shown = saver?.shown
    saver?.rebase(stored.bodyRev, stored.body)
    set({ active: stored })
    if (!showNewerBody(id, { body: stored.body, shown })) set({ bodyEpoch: get().bodyEpoch + 1 })
  }

  const add = async (document: Document): Promise<Document> => {
    emitDocumentCreate(document)
    await get().refresh()
    scheduleChangeNotice()
    return document
  }
  const refreshBoth = () => Promise.all([get().refresh(), get().refreshTrashed()])
  const bringBack = async (id: string) => {
    await api.documents.restore(id)
    for (const run of removed) run(id, true)
    scheduleChangeNotice()
  }
  const trash = async (id: string) => {
    await api.documents.delete(id)
    emitDocumentDelete(id)
    for (const run of removed) run(id, false)
    if (isActive(id)) {
      closeSaver(id)
      set(CLOSED)
    }
  }

  return {
    list: [],
    trashed: [],
    ...CLOSED,
    loadingList: false,
    bodyEpoch: 0,

    async refresh() {
      set({ loadingList: true })
      try {
        const list = await api.documents.list()
        set({ list })
        // It may have been named elsewhere.
        const open = list.find(({ id }) => isActive(id))
        if (open && open.title !== get().active?.title && !renaming.has(open.id)) patchActive(open.id, { title: open.title })
      } finally {
        set({ loadingList: false })
      }
    },
    async refreshTrashed() {
      set({ trashed: await api.documents.listTrashed() })
    },

    async open(id) {
      hearChanges()
      asked++
      const turn = asked
      const { active } = get()
      if (active && active.id !== id) get().close()
      asked = turn
      await settleDocument(id)
      // What is written in one that lies in the trash would go with it.
      const [stored, live] = await Promise.all([api.documents.get(id), api.documents.about(id)])
      const document = live && stored
      if (turn !== asked) return
      closeSaver(savers.has(id) ? id : undefined)
      const again = isActive(id)
      if (document) show(document)
      else set({ ...CLOSED, missing: id })
      if (again) set({ bodyEpoch: get().bodyEpoch + 1 })
    },
    close() {
      // An answer that is still on its way must not open it again.
      asked++
      closeSaver(get().active?.id)
      set(CLOSED)
    },

    saveBody(body, id = get().active?.id) {
      if (id !== undefined) savers.get(id)?.change(body)
    },

    async resolveConflict(choice) {
      const { conflict } = get()
      const saver = conflict && savers.get(conflict.id)
      if (!saver) return
      const shown = await saver.resolve(choice)
      if (choice === 'copy' && shown) {
        await add(shown)
        useViewStore.getState().goDocument(shown.id)
        await get().open(shown.id)
      } else if (shown && isActive(shown.id)) set({ active: shown, bodyEpoch: get().bodyEpoch + 1 })
    },

    async createBlank(docType, title = '') {
      return add(await api.documents.create({ docType, title: title.trim() || BLANK_TITLES[docType] || 'Untitled diagram' }))
    },
    async createWithAI(request) {
      const answer = await api.documents.generate(request)
      if (!answer.ok) return answer
      const { id } = await add(
        await api.documents.create({ docType: request.docType, title: answer.title || 'Untitled', body: answer.body }),
      )
      return { ok: true, id }
    },
    async importMap() {
      const answer = await api.map.import()
      if (!answer.ok) return answer.error ? { ok: false, error: answer.error } : { ok: false, canceled: true }
      if (!answer.body) return { ok: false, error: 'That Visio file had nothing to import.' }
      const draft = { docType: 'map' as const, title: answer.title || 'Imported Visio diagram', body: answer.body }
      const { id } = await add(await api.documents.create(draft))
      return { ok: true, id }
    },

    async rename(title) {
      const { active } = get()
      if (active) await get().renameById(active.id, title)
    },
    async renameById(id, title) {
      const before = [get().active, ...get().list].find((entry) => entry?.id === id)?.title
      const showTitle = (shown: string) => {
        patchActive(id, { title: shown })
        set({ list: get().list.map((entry) => (entry.id === id ? { ...entry, title: shown } : entry)) })
      }
      renaming.add(id)
      showTitle(title)
      try {
        await api.documents.update(id, { title })
      } catch (error) {
        if (before !== undefined) showTitle(before)
        throw error
      } finally {
        renaming.delete(id)
      }
      emitDocumentAttrs(id, { title })
      scheduleChangeNotice()
      await get().refresh()
    },

    async remove(id) {
      const title = get().list.find((entry) => entry.id === id)?.title || 'document'
      await trash(id)
      recordUndoWithToast({
        label: `Moved "${title}" to trash`,
        trashed: [id],
        undo: async () => {
          await bringBack(id)
          await refreshBoth()
          if (get().missing === id) await get().open(id)
        },
        redo: async () => {
          await trash(id)
          await refreshBoth()
        },
      })
      // Only now: whoever takes it back as soon as it is gone from the screen means this step.
      await refreshBoth()
    },
    async restore(id) {
      await bringBack(id)
      noteLeftTrash([id])
      await refreshBoth()
    },
    async purge(id) {
      await api.documents.purge(id)
      noteLeftTrash([id])
      await get().refreshTrashed()
    },
  }
})

setCopyHandlers({
  open: (id) => useViewStore.getState().goDocument(id),
  made: () => void useDocumentsStore.getState().refresh(),
})

onOrgSwitch(() => useDocumentsStore.getState().refresh())
