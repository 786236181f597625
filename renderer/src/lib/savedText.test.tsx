import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mergeTexts } from '../../../shared/mergeTexts.ts'
import { useSavedText } from './savedText.ts'
import { recordUndo, useUndoStore } from './undo/undo.ts'

const save = vi.fn()
function Name({ stored, ...options }: { stored: string; join?: typeof mergeTexts }) {
  const { text, type, flush, reset } = useSavedText(stored, save, options)
  return <input value={text} onChange={(event) => type(event.target.value)} onBlur={() => void flush()} onKeyDown={reset} />
}
const field = () => screen.getByRole<HTMLInputElement>('textbox')
const write = (value: string) => fireEvent.change(field(), { target: { value } })
const saved = () => save.mock.calls.map(([text]) => text)

beforeEach(() => {
  vi.useFakeTimers()
  save.mockReset()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('whoever types on without a pause loses no more than half a second, and an answer takes no letter away', () => {
  const { rerender } = render(<Name stored="" />)
  for (let letters = 1; letters <= 9; letters++) {
    write('x'.repeat(letters))
    vi.advanceTimersByTime(100)
  }
  expect(saved()).toEqual(['x'.repeat(5)])
  write('two words ')
  vi.advanceTimersByTime(500)
  rerender(<Name stored={'x'.repeat(5)} />)
  rerender(<Name stored="two words" />)
  expect(field().value).toBe('two words ')
  // An emptied field is the beginning of another text.
  write('')
  vi.advanceTimersByTime(5000)
  expect(saved()).toEqual(['x'.repeat(5), 'two words '])
  fireEvent.blur(field())
  expect(saved().at(-1)).toBe('')
})

test('what was stored while it was typed is one step to undo, and can be taken back as a whole', async () => {
  useUndoStore.getState().clear()
  save.mockImplementation((label: string) => recordUndo({ label, undo: async () => {}, redo: async () => {} }))
  render(<Name stored="Old" />)
  write('Ne')
  vi.advanceTimersByTime(500)
  write('New')
  fireEvent.blur(field())
  await act(() => useUndoStore.getState().undo())
  expect(useUndoStore.getState().past).toEqual([])
  write('Newer')
  vi.advanceTimersByTime(500)
  fireEvent.keyDown(field(), { key: 'Escape' })
  expect([field().value, saved().at(-1)]).toEqual(['New', 'New'])
})

test('a refused text gives way to the one that is stored; one that failed is sent again', async () => {
  save.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error('busy'))
  const { unmount } = render(<Name stored="Kept" />)
  write('Refused')
  await act(async () => void fireEvent.blur(field()))
  expect(field().value).toBe('Kept')
  write('Failed')
  const failure = new Promise((done) => process.once('unhandledRejection', done))
  vi.advanceTimersByTime(500)
  await failure
  unmount()
  expect(saved()).toEqual(['Refused', 'Failed', 'Failed'])
})

test('notes keep what another person wrote while they were typed', () => {
  const { rerender } = render(<Name join={mergeTexts} stored="Call first." />)
  write('Call first. Two vans')
  rerender(<Name join={mergeTexts} stored="Call first. At most 2 m high." />)
  expect(field().value).toBe('Call first. At most 2 m high. Two vans')
  vi.advanceTimersByTime(500)
  expect(saved()).toEqual(['Call first. At most 2 m high. Two vans'])
})

test('what is typed before and after the words of others came is taken back apart', async () => {
  useUndoStore.getState().clear()
  save.mockImplementation((label: string) => recordUndo({ label, undo: async () => {}, redo: async () => {} }))
  const { rerender } = render(<Name join={mergeTexts} stored="" />)
  write('Two')
  await act(() => vi.advanceTimersByTimeAsync(500))
  rerender(<Name join={mergeTexts} stored="Two\nCall first." />)
  write('Two vans\nCall first.')
  await act(() => vi.advanceTimersByTimeAsync(500))
  await useUndoStore.getState().undo()
  expect(useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Two'])
})

test.each([
  ['at a pause', () => vi.advanceTimersByTime(500)],
  ['as the field is left', () => fireEvent.blur(field())],
])('a text that is joined with those of others and stored %s goes on from what was kept', async (_, storeNext) => {
  save.mockImplementationOnce(() => new Promise((_, fail) => setTimeout(fail, 2000, new Error('busy'))))
  render(<Name stored="Two vans" join={mergeTexts} />)
  write('Two vans, one')
  vi.advanceTimersByTime(500)
  write('Two vans, one bus')
  storeNext()
  const failure = new Promise((done) => process.once('unhandledRejection', done))
  vi.advanceTimersByTime(2000)
  await failure
  expect(save.mock.calls).toEqual([
    ['Two vans, one', 'Two vans'],
    ['Two vans, one bus', 'Two vans'],
  ])
})

test('words whose save fails are still there when those of others have come meanwhile', async () => {
  save.mockImplementationOnce(() => new Promise((_, fail) => setTimeout(fail, 2000, new Error('busy'))))
  const { rerender } = render(<Name stored="Two vans" join={mergeTexts} />)
  write('Two vans, one bus')
  vi.advanceTimersByTime(500)
  rerender(<Name stored="Call first. Two vans" join={mergeTexts} />)
  const failure = new Promise((done) => process.once('unhandledRejection', done))
  await act(() => vi.advanceTimersByTimeAsync(2000))
  await failure
  fireEvent.blur(field())
  expect([field().value, saved().at(-1)]).toEqual(Array(2).fill('Call first. Two vans, one bus'))
})
