// The window's library of saved pieces, the open places that can take one, and who shows one that may change.
import type { Snippet, SnippetAnswer, SnippetDraft, SnippetKind, SnippetPatch, SnippetQuery } from '../../../shared/records/snippet.ts'
import { type InsertMode, SNIPPET_KIND_LABELS, targetInsertModes } from '../../../shared/snippets/kinds.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { recordUndoWithToast } from '../lib/undo/undo.ts'

export type SnippetInsertResult = boolean | { ok: true; notice?: string | null } | { ok: false; reason?: string }
/** An open place that can take a saved piece. */
export interface SnippetTarget {
  id: string
  /** Stands in sentences as it is: “Plan” or "This drawing". */
  label: string
  accepts: readonly SnippetKind[]
  supports?: readonly InsertMode[]
  host?: SnippetKind
  insert(snippet: Snippet, mode: InsertMode): SnippetInsertResult | Promise<SnippetInsertResult>
}

interface SnippetStore {
  /** As last listed, the newest change first. */
  snippets: readonly Snippet[]
  loading: boolean
  error: string | null
  /** Of the last insertion. */
  notice: string | null
  targets: ReadonlyMap<string, SnippetTarget>
  refresh(query?: SnippetQuery): Promise<void>
  save(draft: SnippetDraft): Promise<Snippet | null>
  update(id: string, patch: SnippetPatch): Promise<Snippet | null>
  remove(id: string): Promise<boolean>
  fork(id: string): Promise<Snippet | null>
  registerTarget(target: SnippetTarget): void
  unregisterTarget(id: string): void
  targetsFor(snippet: Snippet): SnippetTarget[]
  insert(snippet: Snippet, mode: InsertMode, targetId: string): Promise<boolean>
}

const listeners = new Map<string, Set<() => void>>()

/** For whoever shows a saved piece: it is read again when it was changed anywhere. */
export function subscribeSnippetChanged(id: string, run: () => void): () => void {
  const own = listeners.get(id) ?? new Set()
  listeners.set(id, own.add(run))
  return () => {
    own.delete(run)
    if (!own.size && listeners.get(id) === own) listeners.delete(id)
  }
}
export function notifySnippetListeners(id: string): void {
  // Who is told may stop listening.
  for (const run of [...(listeners.get(id) ?? [])]) run()
}

const messageOf = (fault: unknown, otherwise: string) => (fault instanceof Error && fault.message) || otherwise
let listing = 0

export const useSnippetStore = createWindowStore<SnippetStore>((set, get) => {
  /** The piece that the core answers with; else its refusal is the store's error. */
  const ask = async (run: () => Promise<SnippetAnswer>, otherwise: string): Promise<Snippet | null> => {
    const answer = await run().catch((fault: unknown): SnippetAnswer => ({ ok: false, error: messageOf(fault, otherwise) }))
    set({ error: answer.ok ? null : answer.error || otherwise })
    return answer.ok ? answer.snippet : null
  }
  const save = async (draft: SnippetDraft) => {
    const snippet = await ask(() => api.snippets.create(draft), 'The snippet could not be saved.')
    if (snippet) set(({ snippets }) => ({ snippets: [snippet, ...snippets] }))
    return snippet
  }
  const remove = async (id: string) => {
    const otherwise = 'The snippet could not be deleted.'
    const answer = await api.snippets.delete(id).catch((fault: unknown) => ({ ok: false as const, error: messageOf(fault, otherwise) }))
    if (!answer.ok) return refuse(answer.error || otherwise)
    set(({ snippets }) => ({ snippets: snippets.filter((one) => one.id !== id), error: null }))
    return true
  }
  const refuse = (error: string) => {
    set({ error })
    return false
  }
  return {
    snippets: [],
    loading: false,
    error: null,
    notice: null,
    targets: new Map(),
    async refresh(query) {
      const turn = ++listing
      set({ loading: true })
      try {
        const snippets = await api.snippets.list(query)
        if (turn === listing) set({ snippets, loading: false, error: null })
      } catch (fault) {
        if (turn === listing) set({ loading: false, error: messageOf(fault, 'The snippet library could not be read.') })
      }
    },
    save,
    async update(id, patch) {
      const snippet = await ask(() => api.snippets.update(id, patch), 'The snippet could not be updated.')
      if (!snippet) return null
      set(({ snippets }) => ({ snippets: snippets.map((one) => (one.id === id ? snippet : one)) }))
      notifySnippetListeners(id)
      return snippet
    },
    async remove(id) {
      const before = get().snippets.find((one) => one.id === id) ?? (await api.snippets.get(id).catch(() => null))
      if (!(await remove(id))) return false
      // Under its own id: places that show it live find it again.
      if (before) recordUndoWithToast({ label: `Delete “${before.name}”`, undo: () => save(before), redo: () => remove(id) })
      return true
    },
    async fork(id) {
      const snippet = await ask(() => api.snippets.fork(id), 'The snippet could not be copied.')
      if (snippet) set(({ snippets }) => ({ snippets: [snippet, ...snippets] }))
      return snippet
    },
    registerTarget: (target) => set(({ targets }) => ({ targets: new Map(targets).set(target.id, target) })),
    unregisterTarget(id) {
      if (!get().targets.has(id)) return
      const targets = new Map(get().targets)
      targets.delete(id)
      set({ targets })
    },
    targetsFor: ({ kind }) => [...get().targets.values()].filter(({ accepts }) => accepts.includes(kind)),
    async insert(snippet, mode, targetId) {
      const target = get().targets.get(targetId)
      if (!target) return refuse('That place is no longer open.')
      const { label, accepts } = target
      if (!targetInsertModes(target, snippet.kind).includes(mode)) return refuse(`${label} cannot take a ${mode} snippet.`)
      if (!accepts.includes(snippet.kind))
        return refuse(`${label} cannot take a ${SNIPPET_KIND_LABELS[snippet.kind].toLowerCase()} snippet.`)
      let result: SnippetInsertResult
      try {
        result = await target.insert(snippet, mode)
      } catch (fault) {
        console.error('[snippets] could not be inserted', fault)
        return refuse(messageOf(fault, 'The snippet could not be inserted.'))
      }
      if (result !== true && !(typeof result === 'object' && result.ok)) {
        const reason = typeof result === 'object' && !result.ok ? result.reason : ''
        set({ error: reason || `${label} did not take the snippet.`, notice: null })
        return false
      }
      const notice = (typeof result === 'object' && result.notice) || null
      set(({ snippets }) => ({
        error: null,
        notice,
        snippets: snippets.map((one) => (one.id === snippet.id ? { ...one, usageCount: one.usageCount + 1 } : one)),
      }))
      if (notice) showNotice({ text: notice, icon: 'info' }, 8000)
      api.snippets.recordUse(snippet.id).catch(() => undefined)
      return true
    },
  }
})

/** Returns what ends it; a later registration under the same id stays. */
export function registerSnippetTarget(target: SnippetTarget): () => void {
  useSnippetStore.getState().registerTarget(target)
  return () => {
    const { targets, unregisterTarget } = useSnippetStore.getState()
    if (targets.get(target.id) === target) unregisterTarget(target.id)
  }
}
