import { beforeEach, expect, test } from 'vitest'
import type { TimeBlock, TimeBlockDraft, TimeBlockPatch } from '../../../../shared/records/timeBlock.ts'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { useUndoStore } from '../undo/undo.ts'
import { useTimeBlockStore } from './timeBlocks.ts'

const HOUR = 3_600_000
let core: FakeCore
let stored: TimeBlock[]
let deleted: TimeBlock[]
let made = 0
const store = () => useTimeBlockStore.getState()
const shown = () => store().blocks.map(({ title, startMs, status }) => [title, startMs / HOUR, status])

beforeEach(async () => {
  stored = []
  deleted = []
  core = answerCalls({
    timeBlocks: {
      list: (from, to) => stored.filter(({ startMs }) => startMs >= from && startMs < to),
      create(draft: TimeBlockDraft) {
        const block = { ...draft, id: `b${++made}`, status: 'planned', seriesId: null } as unknown as TimeBlock
        stored.push(block)
        return block
      },
      update(id: string, patch: TimeBlockPatch) {
        const block = stored.find((one) => one.id === id)
        return block ? Object.assign(block, patch) && { ...block } : null
      },
      delete(id: string) {
        deleted.push(...stored.filter((one) => one.id === id))
        stored = stored.filter((one) => one.id !== id)
        return true
      },
      restore(id: string) {
        const block = deleted.find((one) => one.id === id)
        if (block) stored.push(block)
        return block ?? null
      },
    },
  })
  useUndoStore.getState().clear()
  await store().loadRange(0, 24 * HOUR)
})

test('the history finds a block again that was deleted', async () => {
  const { undo, redo } = useUndoStore.getState()
  const block = await store().create({ title: 'Write', startMs: HOUR, durationMin: 30 })
  await store().update(block.id, { status: 'done' })
  await store().remove(block.id)
  expect(shown()).toEqual([])
  await undo()
  expect(shown()).toEqual([['Write', 1, 'done']])
  await undo()
  expect(shown()).toEqual([])
  await redo()
  await store().update(block.id, { startMs: 2 * HOUR })
  expect(shown()).toEqual([['Write', 2, 'done']])
  await redo()
  expect(stored).toEqual([])
})

test('a change shows at once, and goes back when it could not be kept', async () => {
  const block = await store().create({ title: 'Write', startMs: HOUR, durationMin: 30 })
  core.answer({ timeBlocks: { update: () => Promise.reject(new Error('no')) } })
  const saving = store().update(block.id, { startMs: 3 * HOUR })
  expect(shown()).toEqual([['Write', 3, 'planned']])
  await expect(saving).rejects.toThrow('no')
  expect(shown()).toEqual([['Write', 1, 'planned']])
})

test('the answer for earlier days does not replace later ones', async () => {
  const late: (() => void)[] = []
  core.answer({
    timeBlocks: { list: (from) => new Promise((done) => late.push(() => done([{ id: `${from}`, startMs: from } as TimeBlock]))) },
  })
  const first = store().loadRange(1, 2)
  const second = store().loadRange(5, 6)
  late[1]?.()
  await second
  late[0]?.()
  await first
  expect(store().blocks.map(({ id }) => id)).toEqual(['5'])
})
