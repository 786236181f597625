import { expect, test } from 'vitest'
import { EditHistory } from './history.ts'
import { keepHistory, recallHistory } from './keptHistory.ts'

test('any run of changes, undone and redone, gives the same bodies', () => {
  const history = new EditHistory<{ at: number }>()
  const states = [0, 1, 2, 3].map((at) => ({ at }))
  for (const state of states.slice(0, 3)) history.record(state, undefined, 0)
  let now = states[3] as { at: number }
  const back: number[] = []
  while (history.canUndo) {
    now = history.undo(now) ?? now
    back.push(now.at)
  }
  expect(back).toEqual([2, 1, 0])
  while (history.canRedo) now = history.redo(now) ?? now
  expect(now).toBe(states[3])

  const typed = new EditHistory<number>({ pause: 700, limit: 2 })
  for (const [at, time] of [0, 500, 1000, 1600, 2400].entries()) typed.record(at, 'cell:a', time)
  expect([typed.undo(5), typed.undo(4), typed.undo(0)]).toEqual([4, 0, undefined])

  const named = new EditHistory<number>()
  for (const [at, time] of [0, 5000, 60_000].entries()) named.record(at, 'naming 1', time)
  named.record(3, 'naming 2', 61_000)
  expect([named.undo(4), named.undo(3), named.undo(0)]).toEqual([3, 0, undefined])
})

test('whoever comes back to a document can still undo, unless somebody else has changed it', () => {
  const history = new EditHistory<string>()
  history.record('one')
  keepHistory('plan', { text: 'two', view: undefined }, history)
  expect(recallHistory<string>('plan', { text: 'two' })?.undo('two')).toBe('one')
  history.record('one')
  keepHistory('plan', { text: 'two' }, history)
  expect(recallHistory('plan', { text: 'two, and theirs' })).toBeUndefined()
  expect(recallHistory('plan', { text: 'two' })).toBeUndefined()
})
