// The tree of rooms and desks as the window knows it, with the desk that is open. Every change of the tree goes through here.
import { mergeBodies } from '../../../../shared/liveDocuments/mergeBodies.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import type { Node, NodeDraft, NodePatch } from '../../../../shared/records/node.ts'
import { api } from '../api/index.ts'
import { playHapticCue } from '../sound/haptics.ts'
import { playCompletionFanfare } from '../sound/sounds.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { recordTrail } from '../storeKit/trail.ts'
import { currentStep, recordUndo, recordUndoWithToast } from '../undo/undo.ts'
import { tellNodeChange } from './nodeChanges.ts'

interface NodeState {
  nodes: Node[]
  activeTaskId: string | null
  /** Whether a branch of the tree is open. */
  expanded: Record<string, boolean>
  loading: boolean
  /** True once the list has been read, also when reading it again failed. */
  loaded: boolean
  error: string | null
  refresh(): Promise<void>
  create(draft: NodeDraft): Promise<Node>
  /** `began`: the notes from which the new ones were written; those of the record unless given. */
  update(id: string, patch: NodePatch, began?: string): Promise<void>
  remove(id: string): Promise<void>
  removeMany(ids: readonly string[]): Promise<void>
  /** `parentId` null for the top, `beforeId` null for the end. */
  move(id: string, parentId: string | null, beforeId: string | null): Promise<void>
  moveToOrg(id: string, orgId: string, teamId?: string | null): Promise<string[]>
  setActive(id: string | null): void
  expand(id: string, open: boolean): void
}

const ATTEMPTS = 3
const UNDOABLE = [
  ...(['title', 'description', 'status', 'priority', 'interest', 'importance', 'dueDate', 'estimateMinutes', 'isPlan'] as const),
  ...(['plannedStartAt', 'assignee', 'dependsOn', 'lagDays', 'attachmentsJson'] as const),
]
const pick = (from: NodePatch, fields: readonly (typeof UNDOABLE)[number][]): NodePatch =>
  Object.fromEntries(fields.map((key) => [key, from[key]]))
/** What somebody else has set since stays, and so do the files that they attached. */
function besideOthers(wanted: NodePatch, left: NodePatch, now: NodePatch): NodePatch {
  const own = Object.entries(wanted).flatMap(([name, value]) => {
    const key = name as keyof NodePatch
    if (left[key] === now[key]) return [[key, value]]
    if (key !== 'attachmentsJson') return []
    const [before, files, theirs] = [left[key], value, now[key]].map((list) => parseJson(list) ?? [])
    const merged = mergeBodies(before, files, theirs) as unknown[]
    return [[key, merged.length ? JSON.stringify(merged) : null]]
  })
  return Object.fromEntries(own)
}
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))
const counted = (count: number) => `Delete ${count} ${count === 1 ? 'item' : 'items'}`

export const useNodeStore = createWindowStore<NodeState>((set, get) => {
  const find = (id: string) => get().nodes.find((node) => node.id === id)
  const refresh = async () => {
    set({ loading: true })
    for (let attempt = 1; ; attempt++) {
      try {
        return set({ nodes: (await api.nodes.list()) as Node[], loading: false, loaded: true, error: null })
      } catch (error) {
        if (attempt === ATTEMPTS) return set({ loading: false, error: error instanceof Error ? error.message : String(error) })
        await pause(attempt * 300)
      }
    }
  }
  const drop = (ids: readonly string[], known: readonly Node[]) => {
    const gone = new Set(ids)
    const { nodes, activeTaskId } = get()
    set({ nodes: nodes.filter((node) => !gone.has(node.id)), activeTaskId: activeTaskId && gone.has(activeTaskId) ? null : activeTaskId })
    tellNodeChange({ type: 'removed', ids, nodes: known })
  }
  const bringBack = async (ids: readonly string[]) => {
    await api.nodes.restore([...ids])
    await refresh()
    tellNodeChange({ type: 'restored', ids })
  }
  /** Deletes one after the other and undoes all together. A failure half-way keeps what was done, and its undo. */
  const removeAll = async (ids: readonly string[], label: (known: Node[]) => string) => {
    const known: Node[] = []
    let trashed: string[] = []
    let failure: { error: unknown } | null = null
    for (const id of ids) {
      const node = find(id)
      try {
        trashed.push(...(await api.nodes.delete(id)))
        if (node) known.push(node)
      } catch (error) {
        failure = { error }
        break
      }
    }
    if (trashed.length) {
      drop(trashed, known)
      const done = ids.slice(0, failure ? known.length : ids.length)
      const [only] = known
      recordUndoWithToast({
        label: label(known),
        toast: `${known.length === 1 && only?.title ? `“${only.title}”` : `${known.length} ${known.length === 1 ? 'item' : 'items'}`} moved to Trash`,
        toastIcon: 'delete',
        trashed: done,
        undo: () => bringBack(trashed),
        redo: async () => {
          const again: string[] = []
          for (const id of done) again.push(...(await api.nodes.delete(id)))
          trashed = again
          drop(again, known)
          await refresh()
        },
      })
    }
    if (failure) throw failure.error
  }
  const write = (id: string, patch: NodePatch, began: string | undefined) =>
    patch.description === undefined ? api.nodes.update(id, patch) : api.nodes.update(id, patch, undefined, began)
  /** The part of a step that was undone or redone last. Of what is typed at a stretch only its ends are kept, and one starts from the other. */
  let replayed: { id: string; step: symbol; notes: string | undefined; left: NodePatch } | null = null
  const place = async (id: string, parentId: string | null, beforeId: string | null) => {
    if (!(await api.nodes.move(id, parentId, beforeId))) return false
    set({ nodes: (await api.nodes.list()) as Node[] })
    tellNodeChange({ type: 'updated', id, patch: { parentId, sortOrder: find(id)?.sortOrder } })
    if (parentId) get().expand(parentId, true)
    return true
  }

  return {
    nodes: [],
    activeTaskId: null,
    expanded: {},
    loading: false,
    loaded: false,
    error: null,
    refresh,

    async create(draft) {
      const node = await api.nodes.create(draft)
      set(({ nodes }) => ({ nodes: [...nodes.filter((one) => one.id !== node.id), node] }))
      tellNodeChange({ type: 'created', node })
      if (draft.parentId) get().expand(draft.parentId, true)
      let trashed: string[] = []
      recordUndo({
        label: `Create ${node.kind}`,
        undo: async () => {
          trashed = await api.nodes.delete(node.id)
          drop(trashed, [node])
          await refresh()
        },
        redo: () => bringBack(trashed),
      })
      return node
    },

    async update(id, patch, began = find(id)?.description) {
      const before = find(id)
      const step = currentStep()
      const after = await write(id, patch, began)
      const isFinished = patch.status === 'done' && before?.kind === 'task' && before.status !== 'done'
      if (isFinished) api.signals.record({ kind: 'desk_closed', targetKind: 'desk', targetRef: id }).catch(() => {})
      if (!after) return
      set(({ nodes }) => ({ nodes: nodes.map((node) => (node.id === id ? after : node)) }))
      tellNodeChange({ type: 'updated', id, patch })
      const changed = UNDOABLE.filter((key) => key in patch)
      if (before && changed.length) {
        const fields = changed.filter((key) => key !== 'description')
        const notes = { before: before.description, after: patch.description }
        const ends = { before: pick(before, fields), after: pick(after, fields) }
        const replay = (to: keyof typeof ends, from: keyof typeof ends) => async () => {
          const within = replayed?.id === id && replayed.step === step ? replayed : null
          const now = find(id)
          if (now) ends[to] = besideOthers(ends[to], { ...ends[from], ...within?.left }, now)
          // The other way leads back to exactly this.
          if (now) ends[from] = pick(now, Object.keys(ends[to]) as typeof fields)
          const wanted = { ...ends[to], ...(changed.includes('description') && { description: notes[to] }) }
          const stored = await write(id, wanted, within ? within.notes : notes[from])
          const left = pick(stored ?? wanted, Object.keys(ends[to]) as typeof fields)
          replayed = step ? { id, step, notes: wanted.description, left } : null
          await refresh()
          tellNodeChange({ type: 'updated', id, patch: wanted })
        }
        const label = changed.includes('title') ? `Rename ${before.kind}` : changed.includes('status') ? 'Change status' : 'Edit'
        recordUndo({ label, step, undo: replay('before', 'after'), redo: replay('after', 'before') })
      }
      if (isFinished) {
        playCompletionFanfare()
        playHapticCue('success')
      }
    },

    remove: (id) => {
      const node = find(id)
      return removeAll([id], () => `Delete ${node?.kind ?? 'item'}${node?.title ? ` “${node.title}”` : ''}`)
    },
    removeMany: (ids) => removeAll(ids, (known) => counted(known.length)),

    async move(id, parentId, beforeId) {
      const node = find(id)
      const oldParent = node?.parentId ?? null
      const siblings = get()
        .nodes.filter((one) => (one.parentId ?? null) === oldParent)
        .sort((a, b) => a.sortOrder - b.sortOrder)
      const follower = (list: readonly Node[]) => list[list.findIndex((one) => one.id === id) + 1]?.id ?? null
      const oldFollower = node ? follower(siblings) : null
      if (!(await place(id, parentId, beforeId))) return
      if (parentId === oldParent && beforeId === oldFollower) return
      recordUndo({ label: 'Move', undo: () => place(id, oldParent, oldFollower), redo: () => place(id, parentId, beforeId) })
    },

    async moveToOrg(id, orgId, teamId) {
      const ids = await api.nodes.moveToOrg(id, orgId, teamId ?? null)
      if (ids.length) {
        await refresh()
        for (const moved of ids) tellNodeChange({ type: 'updated', id: moved, patch: {} })
      }
      return ids
    },

    setActive(id) {
      const { activeTaskId: from } = get()
      if (id && id !== from) {
        const titleOf = (nodeId: string | null) => (nodeId && find(nodeId)?.title) || null
        recordTrail('task_switched', id, { fromTaskId: from, toTaskId: id, fromTitle: titleOf(from), toTitle: titleOf(id) })
      }
      set({ activeTaskId: id })
      if (id) tellNodeChange({ type: 'opened', id })
    },
    expand: (id, open) => set(({ expanded }) => ({ expanded: { ...expanded, [id]: open } })),
  }
})
Object.assign(globalThis, { __zvNodes: useNodeStore })
