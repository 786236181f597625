// The knowledge entries of the active organisation: pinned ones first, then those changed last.
import type { KnowledgeDraft, KnowledgeEntry } from '../../../shared/records/knowledge.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { recordUndoWithToast } from '../lib/undo/undo.ts'

interface KnowledgeState {
  entries: readonly KnowledgeEntry[]
  /** Once it was tried. */
  loaded: boolean
  /** The entries could not be read: those shown may be old. */
  failed: boolean
  load(): Promise<void>
  create(draft: KnowledgeDraft): Promise<KnowledgeEntry | null>
  /** Whether it was kept. */
  update(id: string, patch: KnowledgeDraft): Promise<boolean>
  remove(id: string): Promise<void>
}

const inOrder = (entries: readonly KnowledgeEntry[]) =>
  [...entries].sort((a, b) => Number(b.pinned) - Number(a.pinned) || b.updatedAt - a.updatedAt)
const fail = (text: string) => showNotice({ text, icon: 'error' }, 8000)

export const useKnowledgeStore = createWindowStore<KnowledgeState>((set, get) => {
  const without = (id: string) => get().entries.filter((entry) => entry.id !== id)
  /** Written or deleted while the entries are being read: what comes may be older. */
  const changed = new Set<string>()
  let reading = 0
  const put = (entry: KnowledgeEntry) => {
    changed.add(entry.id)
    set({ entries: inOrder([...without(entry.id), entry]) })
  }
  const create = async (draft: KnowledgeDraft) => {
    const entry = await api.knowledge.create(draft)
    put(entry)
    return entry
  }
  const remove = async (id: string) => {
    await api.knowledge.delete(id)
    changed.add(id)
    set({ entries: without(id) })
  }
  return {
    entries: [],
    loaded: false,
    failed: false,
    async load() {
      if (!reading++) changed.clear()
      const read = await api.knowledge.list().catch(() => null)
      reading--
      const own = get().entries.filter(({ id }) => changed.has(id))
      const entries = changed.size && read ? inOrder([...read.filter(({ id }) => !changed.has(id)), ...own]) : read
      set({ loaded: true, failed: !entries, ...(entries && { entries }) })
    },
    create: (draft) =>
      create(draft).catch(() => {
        fail('The new entry could not be kept. Try again.')
        return null
      }),
    async update(id, patch) {
      try {
        const entry = await api.knowledge.update(id, patch)
        if (entry) put(entry)
        else await get().load()
        return true
      } catch {
        fail('Your last change to this entry could not be saved.')
        return false
      }
    },
    async remove(id) {
      const entry = get().entries.find((one) => one.id === id)
      if (!entry) return
      try {
        await remove(id)
      } catch {
        return fail('This entry could not be deleted.')
      }
      const { title, body, tags, pinned } = entry
      recordUndoWithToast({
        label: `Deleted "${title || 'Untitled'}"`,
        undo: () => create({ id, title, body, tags, pinned }),
        redo: () => remove(id),
      })
    },
  }
})

let mirrored = { organisation: '', at: 0 }
/** Brings the entries that show desks, documents and files up to date, unless that was done within this time. */
export async function mirrorWorkspace(pauseMs: number): Promise<void> {
  const organisation = useOrgStore.getState().activeOrgId
  if (mirrored.organisation === organisation && Date.now() - mirrored.at < pauseMs) return
  mirrored = { organisation, at: Date.now() }
  await api.brain.ingestWorkspace().then(useKnowledgeStore.getState().load, () => {})
}
