import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { ModalDialog } from './ModalDialog.tsx'

afterEach(cleanup)

test('a dialog takes the focus, keeps the Tab key inside, closes, and gives the focus back', () => {
  const onClose = vi.fn()
  const { rerender } = render(<button type="button">opener</button>)
  const opener = screen.getByText('opener')
  opener.focus()
  const dialog = (
    <ModalDialog label="Question" onClose={onClose}>
      <a href="/more">More about it</a>
      <input aria-label="name" />
      <button type="button">last</button>
      <button type="button" disabled>
        off
      </button>
    </ModalDialog>
  )
  rerender(
    <>
      <button type="button">opener</button>
      {dialog}
    </>,
  )
  const [link, input, last] = [screen.getByText('More about it'), screen.getByLabelText('name'), screen.getByText('last')]
  expect(document.activeElement).toBe(input)
  link.focus()
  fireEvent.keyDown(link, { key: 'Tab', shiftKey: true })
  expect(document.activeElement).toBe(last)
  fireEvent.keyDown(last, { key: 'Tab' })
  expect(document.activeElement).toBe(link)

  fireEvent.mouseDown(screen.getByRole('dialog'))
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.keyDown(input, { key: 'Escape' })
  // Not taken from the field, for a dialog that asks before it closes.
  expect(fireEvent.mouseDown(screen.getByRole('dialog').parentElement as Element)).toBe(false)
  expect(onClose).toHaveBeenCalledTimes(2)

  // As when the button that was pressed is disabled or goes away.
  last.focus()
  last.blur()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(onClose).toHaveBeenCalledTimes(3)

  rerender(<button type="button">opener</button>)
  expect(document.activeElement?.textContent).toBe('opener')
})

test('the second half of the double click that opened a dialog neither closes it nor presses what is in it', () => {
  const onClose = vi.fn()
  const onSend = vi.fn()
  render(
    <ModalDialog label="Question" onClose={onClose}>
      <input aria-label="name" />
      <button type="button" onClick={onSend}>
        Send
      </button>
    </ModalDialog>,
  )
  const [scrim, send] = [screen.getByRole('dialog').parentElement as Element, screen.getByText('Send')]
  const press = (on: Element, detail: number) => {
    const isFree = fireEvent.mouseDown(on, { detail })
    fireEvent.click(on, { detail })
    return isFree
  }
  press(scrim, 2)
  // The field keeps the focus.
  expect(press(send, 2)).toBe(false)
  expect([onClose, onSend].map((told) => told.mock.calls.length)).toEqual([0, 0])

  press(send, 1)
  press(send, 2)
  press(scrim, 1)
  expect([onClose, onSend].map((told) => told.mock.calls.length)).toEqual([1, 2])
})
