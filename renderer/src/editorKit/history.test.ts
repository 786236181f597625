import { expect, test } from 'vitest'
import { seededRandom } from '../../../shared/draw/seededRandom.ts'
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

test('what others change stays in every step back and forth, and goes into one step at a time', () => {
  const random = seededRandom(1)
  const history = new EditHistory<{ own: number; theirs: number }>()
  let [now, carried, turns] = [{ own: 0, theirs: 0 }, 0, 0]
  let [back, forth]: [number[], number[]] = [[], []]
  for (let at = 1; at <= 3000; at++) {
    const dice = random()
    if (dice < 0.3 && back.length < 100) {
      history.record(now)
      ;[back, forth] = [[...back, now.own], []]
      now = { ...now, own: at }
    } else if (dice < 0.5) {
      const next = { ...now, theirs: at }
      history.takeIn(now, next, (shown, step, then) => {
        carried++
        return { own: step.own + then.own - shown.own, theirs: step.theirs + then.theirs - shown.theirs }
      })
      turns += 2
      now = next
    } else {
      const [from, to] = dice < 0.8 ? [back, forth] : [forth, back]
      const own = from.pop()
      const step = dice < 0.8 ? history.undo(now) : history.redo(now)
      expect(step).toEqual(own === undefined ? undefined : { ...now, own })
      if (!step) continue
      to.push(now.own)
      turns++
      now = step
    }
  }
  expect(carried).toBeLessThanOrEqual(turns)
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
