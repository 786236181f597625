// The booked time of the days that are shown. Every change the window makes to a block goes through here.
import {
  blockEnd,
  type DeleteScope,
  type TimeBlock,
  type TimeBlockDraft,
  type TimeBlockPatch,
} from '../../../../shared/records/timeBlock.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { keepUnchanged } from '../storeKit/keepUnchanged.ts'
import { makeRangeClaims } from '../storeKit/rangeClaims.ts'
import { emitTimeBlock, emitTimeBlockCreate, emitTimeBlockDelete } from '../storeKit/syncEmitter.ts'
import { recordUndo, recordUndoWithToast } from '../undo/undo.ts'
import { tellIfHidden } from './hiddenCalendars.ts'
import { onNodeChange } from './nodeChanges.ts'
import { onOrgSwitch } from './organisations.ts'

interface TimeBlocksState {
  /** Those of the range, earliest first. */
  blocks: TimeBlock[]
  rangeFrom: number | null
  rangeTo: number | null
  loadRange(from: number, to: number): Promise<void>
  reload(): Promise<void>
  create(draft: TimeBlockDraft): Promise<TimeBlock>
  /** null: there is no such block. Records no step to undo. */
  update(id: string, patch: TimeBlockPatch): Promise<TimeBlock | null>
  /** A block outside the range can be brought back only when it is given. `onBack`: once an undo has done so. */
  remove(id: string, scope?: DeleteScope, known?: Pick<TimeBlock, 'title'>, onBack?: () => void): Promise<void>
}

const finished = new Set<(taskId: string) => unknown>()
/** Called with the desk or item of a block whose time the user marked as done. */
export function onBlockDone(run: (taskId: string) => unknown): () => void {
  finished.add(run)
  return () => void finished.delete(run)
}

const changed = new Set<(before: TimeBlock, now: TimeBlock) => unknown>()
/** Called after every change that the user made to a block of the range. */
export function onBlockChanged(run: (before: TimeBlock, now: TimeBlock) => unknown): () => void {
  changed.add(run)
  return () => void changed.delete(run)
}

const byStart = (a: TimeBlock, b: TimeBlock) => a.startMs - b.startMs || (a.id < b.id ? -1 : 1)
const wholeOf = ({ seriesId }: TimeBlock): DeleteScope => (seriesId ? 'series' : 'one')

export const useTimeBlockStore = createWindowStore<TimeBlocksState>((set, get) => {
  // An answer that was asked for before the newest write, or for an earlier range, must not replace what is shown.
  let asked = 0
  let writes = 0
  const latest = new Map<string, number>()

  const put = (block: TimeBlock) => {
    const { blocks, rangeFrom, rangeTo } = get()
    const isShown = rangeFrom !== null && rangeTo !== null && block.startMs < rangeTo && blockEnd(block) > rangeFrom
    const others = blocks.filter(({ id }) => id !== block.id)
    set({ blocks: isShown ? [...others, block].sort(byStart) : others })
  }
  const show = async (block: TimeBlock): Promise<void> => {
    writes++
    put(block)
    emitTimeBlockCreate(block)
    if (block.seriesId) await get().reload()
  }
  const bringBack = async (id: string, scope: DeleteScope): Promise<void> => {
    const block = await api.timeBlocks.restore(id, scope)
    if (!block) throw new Error('This block is no longer there.')
    await show(block)
  }
  const drop = async (id: string, scope: DeleteScope): Promise<void> => {
    await api.timeBlocks.delete(id, scope)
    writes++
    set({ blocks: get().blocks.filter((block) => block.id !== id) })
    await get().reload()
    emitTimeBlockDelete(id)
  }

  return {
    blocks: [],
    rangeFrom: null,
    rangeTo: null,
    async loadRange(from, to) {
      const own = ++asked
      for (let attempt = 0; attempt < 3; attempt++) {
        const before = writes
        const blocks = await api.timeBlocks.list(from, to)
        if (own !== asked) return
        if (before !== writes) continue
        set({ blocks: keepUnchanged(get().blocks, blocks), rangeFrom: from, rangeTo: to })
        return
      }
    },
    async reload() {
      const { rangeFrom, rangeTo } = get()
      if (rangeFrom !== null && rangeTo !== null) await get().loadRange(rangeFrom, rangeTo)
    },
    async create(draft) {
      const block = await api.timeBlocks.create(draft)
      await show(block)
      recordUndo({
        label: `Scheduled ${block.title ? `“${block.title}”` : 'time block'}`,
        undo: () => drop(block.id, wholeOf(block)),
        redo: () => bringBack(block.id, wholeOf(block)),
      })
      tellIfHidden(block)
      return block
    },
    async update(id, patch) {
      const own = (latest.get(id) ?? 0) + 1
      latest.set(id, own)
      const before = get().blocks.find((block) => block.id === id)
      if (before) put({ ...before, ...patch })
      let block: TimeBlock | null
      try {
        block = await api.timeBlocks.update(id, patch)
      } catch (error) {
        if (before && latest.get(id) === own) put(before)
        throw error
      } finally {
        writes++
      }
      if (!block) return null
      if (latest.get(id) === own) put(block)
      emitTimeBlock(id, patch)
      if (patch.status === 'done' && block.taskId) for (const run of finished) run(block.taskId)
      if (before) for (const run of changed) run(before, block)
      return block
    },
    async remove(id, scope = 'one', known, onBack) {
      const before = get().blocks.find((block) => block.id === id) ?? known
      await drop(id, scope)
      if (!before) return
      recordUndoWithToast({
        label: `Deleted ${before.title ? `“${before.title}”` : 'block'}${scope === 'series' ? ' and those after it' : ''}`,
        toastIcon: 'delete',
        undo: () => bringBack(id, scope).then(onBack),
        redo: () => drop(id, scope),
      })
    },
  }
})
onOrgSwitch(() => useTimeBlockStore.getState().reload())
// Time that was planned for a desk or task goes to the Trash with it, and comes back with it.
onNodeChange(({ type }) => {
  if (type !== 'removed' && type !== 'restored') return
  useTimeBlockStore
    .getState()
    .reload()
    .catch((error) => console.error('[calendar] blocks were not read again:', error))
})
Object.assign(globalThis, { __zvTimeBlocks: useTimeBlockStore })

/** Keeps the blocks of these days at hand until the returned function is called. */
export const claimBlockRange = makeRangeClaims((from, to) => useTimeBlockStore.getState().loadRange(from, to), '[calendar] blocks:')
