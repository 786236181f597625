import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { NameField } from './NameField.tsx'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('a name is stored while it is typed, and Escape stores the one before', () => {
  const [save, done] = [vi.fn(), vi.fn()]
  const field = (start: string) => <NameField start={start} onSave={save} onDone={done} />
  const { rerender } = render(field('Budget'))
  const input = screen.getByRole<HTMLInputElement>('textbox')
  fireEvent.change(input, { target: { value: 'Note' } })
  vi.advanceTimersByTime(1000)
  expect(save.mock.calls.map(([name]) => name)).toEqual(['Note'])
  // A name that is also that of its kind comes back as none.
  rerender(field(''))
  expect(input.value).toBe('Note')
  fireEvent.keyDown(input, { key: 'Escape' })
  expect(save.mock.calls.map(([name]) => name)).toEqual(['Note', 'Budget'])
  expect(done.mock.calls).toEqual([[null, true]])
})

test('a first name that Escape leaves is kept where its place says so', () => {
  const [save, done] = [vi.fn(), vi.fn()]
  render(<NameField start="" keepsFirst onSave={save} onDone={done} />)
  const input = screen.getByRole('textbox')
  fireEvent.change(input, { target: { value: 'Week one' } })
  fireEvent.keyDown(input, { key: 'Escape' })
  expect([save.mock.calls.map(([name]) => name), done.mock.calls]).toEqual([['Week one'], [['Week one', true]]])
})
