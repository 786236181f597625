// The one undo history of the window: every screen records into it, and Undo reverts the newest step, whoever made it.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface UndoEntry {
  label: string
  toast?: string
  toastIcon?: string
  toastAction?: { label: string; run: () => unknown }
  /** Neighbours with the same one are undone and redone together: the parts of a text that was stored while it was typed. */
  step?: symbol | undefined
  /** The ids of what it put into the Trash. */
  trashed?: readonly string[]
  /** Done by the desk itself, as an answer to a change that may be an undone one: what can be redone stays. */
  isAnswer?: boolean
  /** Both write through the bridge and the sync hooks, never through actions that record. */
  undo: () => Promise<unknown>
  redo: () => Promise<unknown>
}
/** "told": what was done, without an offer to undo it. */
export type UndoToast =
  { kind: 'action' | 'told'; label: string; entry: UndoEntry } | { kind: 'undo' | 'redo'; label: string; failed?: boolean }

interface UndoState {
  past: UndoEntry[]
  /** The next step to redo is the last one. */
  future: UndoEntry[]
  busy: boolean
  toast: UndoToast | null
  record(entry: UndoEntry): void
  recordWithToast(entry: UndoEntry): void
  beginBatch(): void
  /** The step that it made, if anything was recorded. */
  endBatch(label: string, toast?: string): UndoEntry | null
  /** `isOffered`: by a notice, which means the newest step there is, and none that is still being made. */
  undo(isOffered?: boolean): Promise<void>
  redo(): Promise<void>
  clear(): void
  dismissToast(): void
}

const limit = 100
const append = (list: UndoEntry[], entry: UndoEntry) => [...list, entry].slice(-limit)
/** A text is stored twice a second while it is typed: of one step the first part leads back to what was there, and the newest ahead. */
const isBetween = (list: UndoEntry[], { step, label }: UndoEntry) =>
  step !== undefined && list.length > 1 && list.slice(-2).every((one) => one.step === step && one.label === label)
/** A step is called by what it does, and a notice says what was done. */
const DONE: Readonly<Record<string, string>> = {
  Add: 'Added',
  Archive: 'Archived',
  Change: 'Changed',
  Clear: 'Cleared',
  Delete: 'Deleted',
  Import: 'Imported',
  Move: 'Moved',
  Remove: 'Removed',
  Rename: 'Renamed',
  Snooze: 'Snoozed',
}
const asDone = (label: string) => label.replace(/^\w+/, (verb) => DONE[verb] ?? verb)
const actionToast = (entry: UndoEntry): UndoToast => ({ kind: 'action', label: entry.toast ?? asDone(entry.label), entry })

let current: symbol | undefined
/** What `work` records is one step with all that was recorded under the same name right before it. */
export function asOneStep<T>(step: symbol | undefined, work: () => T): T {
  const around = current
  current = step ?? around
  try {
    return work()
  } finally {
    current = around
  }
}
/** For stores that record a step only once the core has answered: to be asked before. */
export const currentStep = (): symbol | undefined => current

const ONE_STEP_MS = 1000
let recent = { what: '', step: Symbol('recent'), at: 0 }
/** For what is stored several times while it is typed, where nothing tells of the typing: what follows within a second is one step. */
export function recentStep(what: string): symbol {
  const now = Date.now()
  const isSame = recent.what === what && now - recent.at < ONE_STEP_MS
  recent = { what, step: isSame ? recent.step : Symbol(what), at: now }
  return recent.step
}

let depth = 0
let batch: UndoEntry[] = []
let batchToast = false
/** Whoever presses the keys while a batch is still at work means the step that it makes. */
let closing: PromiseWithResolvers<void> | null = null
const closed = () => {
  closing?.resolve()
  closing = null
}
// Raised by whatever makes the undone steps out of date while one of them is still being reverted.
let generation = 0

export const useUndoStore = createWindowStore<UndoState>((set, get) => {
  const add = (entry: UndoEntry, toast?: UndoToast) => {
    const { past, toast: shown } = get()
    if (!entry.isAnswer) {
      generation++
      set({ future: [] })
    }
    // A notice offers to undo its own step, which is no longer the newest one. That something went to the Trash it still has to say.
    const standing: UndoToast | null = shown?.kind === 'action' ? { ...shown, kind: 'told' } : shown
    set({ past: append(isBetween(past, entry) ? past.slice(0, -1) : past, entry), toast: toast ?? standing })
  }
  const step = async (from: 'past' | 'future', to: 'past' | 'future', operation: 'undo' | 'redo') => {
    const entry = get()[from].at(-1)
    if (get().busy || !entry) return
    set({ busy: true, [from]: get()[from].slice(0, -1) })
    const started = generation
    try {
      await entry[operation]()
      // A step recorded meanwhile has emptied the future; redoing this one after it would go out of order.
      if (to === 'past' || generation === started) set({ [to]: append(get()[to], entry) })
      set({ toast: { kind: operation, label: entry.label } })
    } catch (error) {
      // Left standing, the offer to undo it would revert the step before.
      set({ toast: { kind: operation, label: entry.label, failed: true } })
      throw error
    } finally {
      set({ busy: false })
    }
  }
  const stepAll = async (from: 'past' | 'future', to: 'past' | 'future', operation: 'undo' | 'redo', isOffered = false) => {
    if (depth > 0 && !isOffered) {
      closing ??= Promise.withResolvers()
      await closing.promise
    }
    const name = get()[from].at(-1)?.step
    do await step(from, to, operation)
    while (name && !get().busy && get()[from].at(-1)?.step === name)
  }
  return {
    past: [],
    future: [],
    busy: false,
    toast: null,
    record(entry) {
      if (current) entry.step ??= current
      if (depth > 0) batch.push(entry)
      else add(entry)
    },
    recordWithToast(entry) {
      if (depth > 0) {
        batch.push(entry)
        batchToast = true
      } else add(entry, actionToast(entry))
    },
    beginBatch() {
      depth++
    },
    endBatch(label, toast) {
      depth = Math.max(0, depth - 1)
      if (depth > 0) return null
      closed()
      const entries = batch
      const shown = batchToast
      batch = []
      batchToast = false
      if (!entries.length) return null
      const entry: UndoEntry = {
        label,
        ...(toast && { toast }),
        toastIcon: entries.findLast(({ toastIcon }) => toastIcon)?.toastIcon,
        undo: async () => {
          for (const one of entries.toReversed()) await one.undo()
        },
        redo: async () => {
          for (const one of entries) await one.redo()
        },
      }
      add(entry, shown ? actionToast(entry) : undefined)
      return entry
    },
    undo: (isOffered) => stepAll('past', 'future', 'undo', isOffered),
    redo: () => stepAll('future', 'past', 'redo'),
    clear() {
      generation++
      set({ past: [], future: [], toast: null })
    },
    dismissToast: () => set({ toast: null }),
  }
})

export const recordUndo = (entry: UndoEntry) => useUndoStore.getState().record(entry)
export const recordUndoWithToast = (entry: UndoEntry) => useUndoStore.getState().recordWithToast(entry)
/** For a long wait within a batch, such as that for a model: what the user does meanwhile is theirs, and no part of it. */
export async function besideBatch<T>(wait: () => Promise<T>): Promise<T> {
  const held = { depth, batch, batchToast }
  depth = 0
  batch = []
  batchToast = false
  closed()
  try {
    return await wait()
  } finally {
    depth += held.depth
    batch = [...held.batch, ...batch]
    batchToast ||= held.batchToast
  }
}
/** For a step that was recorded and then did not happen. */
export function forgetUndo(entry: UndoEntry) {
  const without = (list: UndoEntry[]) => list.filter((one) => one !== entry)
  batch = without(batch)
  useUndoStore.setState(({ past, future, toast }) => ({
    past: without(past),
    future: without(future),
    toast: toast && 'entry' in toast && toast.entry === entry ? null : toast,
  }))
}

/** It was brought back from the Trash by hand, or deleted for good: where nothing is left in there, the step has nothing to undo. */
export function noteLeftTrash(ids: readonly string[]) {
  const back = new Set(ids)
  for (const entry of useUndoStore.getState().past) {
    if (entry.trashed?.length && entry.trashed.every((id) => back.has(id))) forgetUndo(entry)
    else if (entry.trashed) entry.trashed = entry.trashed.filter((id) => !back.has(id))
  }
}

Object.assign(globalThis, { __zvUndo: useUndoStore })
