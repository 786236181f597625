import { beforeEach, expect, test } from 'vitest'
import { besideBatch, noteLeftTrash, recordUndo, recordUndoWithToast, type UndoEntry, useUndoStore } from './undo.ts'

const log: string[] = []
const entry = (label: string, undo: () => unknown = () => {}): UndoEntry => ({
  label,
  undo: async () => {
    log.push(`-${label}`)
    await undo()
  },
  redo: async () => void log.push(`+${label}`),
})
const state = useUndoStore.getState
const labels = () => [
  state()
    .past.map((step) => step.label)
    .join(),
  state()
    .future.map((step) => step.label)
    .join(),
]

beforeEach(() => {
  state().clear()
  log.length = 0
})

test('the newest hundred steps are kept, also after undo and redo', async () => {
  for (let k = 0; k <= 100; k++) recordUndo(entry(String(k)))
  expect([state().past.length, state().past[0]?.label]).toEqual([100, '1'])
  await state().undo()
  await state().redo()
  expect([state().past.length, state().past.at(-1)?.label, state().toast]).toEqual([100, '100', { kind: 'redo', label: '100' }])
})

test('what was brought back from the Trash by hand is no longer offered to be undone', () => {
  recordUndo(entry('other'))
  recordUndoWithToast({ ...entry('Delete 2 desks'), trashed: ['a', 'b'] })
  noteLeftTrash(['b'])
  expect(labels()[0]).toBe('other,Delete 2 desks')
  noteLeftTrash(['a'])
  expect([labels()[0], state().toast]).toEqual(['other', null])
})

test('what the desk does by itself after an undo leaves the undone step to be redone', async () => {
  recordUndo(entry('typed', () => recordUndoWithToast({ ...entry('carried on'), isAnswer: true })))
  await state().undo()
  expect(labels()).toEqual(['carried on', 'typed'])
  await state().redo()
  expect(labels()).toEqual(['carried on,typed', ''])
})

test('nested batches become one step with the outer label, undone backwards', async () => {
  const { beginBatch, endBatch } = state()
  beginBatch()
  recordUndo(entry('a'))
  beginBatch()
  recordUndoWithToast(entry('b'))
  endBatch('inner')
  recordUndo(entry('c'))
  endBatch('Add 3 rows', 'Three rows added')
  expect([...labels(), state().toast?.label]).toEqual(['Add 3 rows', '', 'Three rows added'])
  await state().undo()
  await state().redo()
  expect(log.join()).toBe('-c,-b,-a,+a,+b,+c')
})

test('undo while many things are still being deleted takes back that deletion, and not the words before it', async () => {
  const { beginBatch, endBatch, undo } = state()
  recordUndo(entry('words'))
  beginBatch()
  recordUndo(entry('a'))
  const pressed = Promise.all([undo(), undo()])
  recordUndo(entry('b'))
  endBatch('Delete 2')
  await pressed
  expect([log.join(), ...labels()]).toEqual(['-b,-a', 'words', 'Delete 2'])
})

test('the offer to undo a step means that one, also while another is still being made', async () => {
  const { beginBatch, endBatch, undo } = state()
  recordUndoWithToast(entry('Delete the note'))
  beginBatch()
  recordUndo(entry('a'))
  await undo(true)
  endBatch('Add 2 files')
  expect([log.join(), ...labels()]).toEqual(['-Delete the note', 'Add 2 files', ''])
})

test('what the user does while a batch waits for a model is a step of its own', async () => {
  const { beginBatch, endBatch } = state()
  beginBatch()
  recordUndo(entry('a'))
  let answer = () => {}
  const waiting = besideBatch(() => new Promise<void>((done) => (answer = done)))
  recordUndo(entry('mine'))
  beginBatch()
  recordUndo(entry('my own batch'))
  endBatch('Tidy')
  answer()
  await waiting
  recordUndo(entry('b'))
  expect([endBatch('Write a page')?.label, ...labels()]).toEqual(['Write a page', 'mine,Tidy,Write a page', ''])
  await state().undo()
  expect([log.join(), labels()[0]]).toEqual(['-b,-a', 'mine,Tidy'])
})

test('a text that was stored in parts while it was typed is undone and redone at once', async () => {
  const typed = (label: string, step: symbol) => recordUndo({ ...entry(label), step })
  const [first, second] = [Symbol('first'), Symbol('second')]
  typed('a', first)
  typed('b', second)
  typed('c', second)
  await Promise.all([state().undo(), state().undo()])
  expect(labels()).toEqual(['a', 'c,b'])
  await state().redo()
  expect([labels(), log.join()]).toEqual([['a,b,c', ''], '-c,-b,+b,+c'])
})

test('a text stored a hundred times while it was typed pushes no other step out, and goes back to its beginning at once', async () => {
  const text = { value: 'before', step: Symbol('typing') }
  recordUndo(entry('a'))
  for (let part = 1; part <= 150; part++) {
    const [before, after] = [text.value, `part ${part}`]
    const put = (value: string) => async () => {
      text.value = value
    }
    text.value = after
    recordUndo({ label: 'Edit', step: text.step, undo: put(before), redo: put(after) })
  }
  await state().undo()
  expect([text.value, labels()[0]]).toEqual(['before', 'a'])
  await state().redo()
  expect(text.value).toBe('part 150')
})

test('an empty batch, or one too many ends, changes nothing', () => {
  recordUndoWithToast(entry('a'))
  const before = state().toast
  state().endBatch('stray')
  state().beginBatch()
  state().endBatch('empty')
  expect([...labels(), state().toast]).toEqual(['a', '', before])
})

test('two quick presses revert one step', async () => {
  recordUndo(entry('a'))
  recordUndo(entry('b'))
  await Promise.all([state().undo(), state().undo()])
  expect(labels()).toEqual(['a', 'b'])
})

test('what is recorded while an undo runs ends the future, with the undone step', async () => {
  recordUndo(entry('old'))
  recordUndo(entry('undone', () => recordUndo(entry('meanwhile'))))
  await state().undo()
  expect(labels()).toEqual(['old,meanwhile', ''])
})

test('a step that cannot be undone is dropped and no longer offered, and the next one works', async () => {
  recordUndo(entry('good'))
  recordUndoWithToast(entry('bad', () => Promise.reject(new Error('gone'))))
  await expect(state().undo()).rejects.toThrow('gone')
  expect(state().toast).toEqual({ kind: 'undo', label: 'bad', failed: true })
  await state().undo()
  expect(labels()).toEqual(['', 'good'])
})

test('a notice offers its own step or nothing, and goes on saying what was done', () => {
  recordUndoWithToast(entry('Delete “Dentist”'))
  recordUndo(entry('Move “Focus”'))
  expect(state().toast).toMatchObject({ kind: 'told', label: 'Deleted “Dentist”' })
})
