import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { afterEach, expect, test, vi } from 'vitest'
import { Dialog } from './Dialog.tsx'
import { hearLeaving, isBorrowed, isSearched } from './focusBack.ts'
import { keepFocus } from './keepFocus.ts'
import { ModalDialog } from './ModalDialog.tsx'
import { Popover } from './Popover.tsx'

afterEach(cleanup)

/** A note whose text box goes as soon as it is left, with a palette over it that leads on to a dialog. */
function Note({ start = 'palette', drawn = 0 }) {
  const [open, setOpen] = useState('')
  const [writes, setWrites] = useState(true)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the window
    <section onKeyDown={({ key, ctrlKey }) => ctrlKey && key === 'k' && setOpen(start)}>
      {writes && (
        <textarea key={drawn} aria-label="note" defaultValue="one three" onBlur={(event) => isBorrowed(event) || setWrites(false)} />
      )}
      {open === 'palette' && (
        <ModalDialog label="Palette" onClose={() => setOpen('')}>
          <input aria-label="find" onKeyDown={({ key }) => key === 'Enter' && setOpen('capture')} />
        </ModalDialog>
      )}
      {open === 'name' && (
        <ModalDialog label="Name" onClose={() => setOpen('')}>
          {/* In a browser, what a key changes is drawn before the key does the rest of its work. */}
          <input aria-label="name" onKeyDown={({ key }) => key === 'Enter' && flushSync(() => setOpen(''))} />
        </ModalDialog>
      )}
      {open === 'capture' && (
        <ModalDialog label="Capture" onClose={() => setOpen('')}>
          <input aria-label="thought" />
        </ModalDialog>
      )}
    </section>
  )
}
const note = () => screen.getByLabelText<HTMLTextAreaElement>('note')

test('after the palette and what it led to, one goes on writing in mid-word, also in a field that was drawn anew', async () => {
  const user = userEvent.setup()
  const { rerender } = render(<Note />)
  note().focus()
  note().setSelectionRange(4, 4)
  await user.keyboard('{Control>}k{/Control}{Enter}')
  expect(document.activeElement).toBe(screen.getByLabelText('thought'))
  await user.keyboard('{Escape}two ')
  expect(note().value).toBe('one two three')

  note().setSelectionRange(3, 3)
  await user.keyboard('{Control>}k{/Control}')
  rerender(<Note drawn={1} />)
  await user.keyboard('{Escape}')
  expect([document.activeElement, note().selectionStart]).toEqual([note(), 3])
})

test('a dialog that came while the palette was open has the keyboard after it', async () => {
  const user = userEvent.setup()
  const late = (isThere: boolean) => (
    <>
      <Note />
      {isThere && (
        <ModalDialog label="Late" onClose={() => {}}>
          <button type="button">Close</button>
          <input aria-label="late" />
        </ModalDialog>
      )}
    </>
  )
  const { rerender } = render(late(false))
  note().focus()
  await user.keyboard('{Control>}k{/Control}')
  rerender(late(true))
  screen.getByLabelText('find').focus()
  await user.keyboard('{Escape}')
  await expect.poll(() => document.activeElement).toBe(screen.getByLabelText('late'))
})

test('Enter that closes a dialog leaves the words marked behind it alone', async () => {
  const user = userEvent.setup()
  render(<Note start="name" />)
  note().focus()
  note().setSelectionRange(0, 4)
  await user.keyboard('{Control>}k{/Control}{Enter}')
  expect([document.activeElement, note().value]).toEqual([note(), 'one three'])
})

test('what comes by itself takes no key: not the focus, no letter, and Escape only from somebody who is not writing', async () => {
  const user = userEvent.setup()
  const onClose = vi.fn()
  const onPress = vi.fn()
  const { rerender } = render(<textarea aria-label="note" />)
  await user.type(note(), 'every b')
  rerender(
    <>
      <textarea aria-label="note" />
      <Dialog waits title="Five minutes done." onClose={onClose}>
        <button type="button" onClick={onPress}>
          Keep going
        </button>
      </Dialog>
    </>,
  )
  await user.keyboard('ox on{Escape}')
  expect([note().value, onClose.mock.calls, onPress.mock.calls]).toEqual(['every box on', [], []])
  await user.click(screen.getByText('Keep going'))
  expect([onPress.mock.calls.length, document.activeElement]).toEqual([1, note()])
  note().blur()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(onClose).toHaveBeenCalledOnce()
})

test('the Escape that ends a presentation or is pressed in a panel leaves the reminder that came meanwhile', () => {
  const onClose = vi.fn()
  const present = (event: Event) => event.preventDefault()
  addEventListener('keydown', present, true)
  render(
    <>
      <div role="dialog">
        <button type="button">Book</button>
      </div>
      <Dialog waits title="It is time." onClose={onClose} />
    </>,
  )
  fireEvent.keyDown(document.body, { key: 'Escape' })
  removeEventListener('keydown', present, true)
  fireEvent.keyDown(screen.getByText('Book'), { key: 'Escape' })
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(onClose).toHaveBeenCalledOnce()
})

function Opener() {
  const [button, setButton] = useState<Element | null>(null)
  return (
    <>
      <button type="button" onClick={({ currentTarget }) => setButton(currentTarget)}>
        Add to desk
      </button>
      <button type="button">next</button>
      {button && (
        <Popover anchor={{ current: button }} onClose={() => setButton(null)}>
          <input aria-label="find" />
          {['Kiln', 'Moving'].map((name) => (
            <button key={name} type="button" role="menuitem" tabIndex={-1}>
              {name}
            </button>
          ))}
        </Popover>
      )}
    </>
  )
}

test('a list beside its button is walked with the arrows, and Tab closes it and goes on from the button', async () => {
  const user = userEvent.setup()
  globalThis.ResizeObserver ??= class {
    observe() {}
    disconnect() {}
    unobserve() {}
  }
  render(<Opener />)
  await user.click(screen.getByText('Add to desk'))
  await user.click(screen.getByLabelText('find'))
  await user.keyboard('{ArrowDown}{ArrowDown}')
  expect(document.activeElement?.textContent).toBe('Moving')
  await user.tab()
  expect([document.activeElement?.textContent, screen.queryByRole('dialog')]).toEqual(['next', null])
})

function Panel({ keep }: { keep: (text: string) => void }) {
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(true)
  return (
    <>
      <button ref={anchor} type="button" />
      {open && (
        <Popover anchor={anchor} onClose={() => setOpen(false)}>
          <input aria-label="instruction" onBlur={({ target }) => keep(target.value)} />
        </Popover>
      )}
    </>
  )
}

test('a press beside a panel lets its field keep what was typed', () => {
  const keep = vi.fn()
  render(<Panel keep={keep} />)
  const field = screen.getByLabelText('instruction')
  field.focus()
  fireEvent.change(field, { target: { value: 'extract the prices' } })
  fireEvent.pointerDown(document.body)
  expect(screen.queryByLabelText('instruction')).toBeNull()
  expect(keep.mock.calls).toEqual([['extract the prices']])
})

function Renaming() {
  const anchor = useRef<HTMLButtonElement>(null)
  const [writes, setWrites] = useState(true)
  return (
    <>
      <button ref={anchor} type="button" />
      <Popover anchor={anchor} label="Desk" onClose={() => {}}>
        {writes ? <input aria-label="name" onKeyDown={({ key }) => key === 'Enter' && setWrites(false)} /> : 'Rename'}
      </Popover>
    </>
  )
}

test('a field that goes with Enter leaves the keyboard to its panel: the next letter is no command of what lies behind', async () => {
  render(<Renaming />)
  const field = screen.getByLabelText('name')
  field.focus()
  fireEvent.keyDown(field, { key: 'Enter' })
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('dialog', { name: 'Desk' })))
})

function Wire({ save }: { save: (words: string) => void }) {
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      <button ref={anchor} type="button" onClick={() => setOpen(true)}>
        Wire
      </button>
      {open && (
        <Popover anchor={anchor} onClose={() => setOpen(false)}>
          <input aria-label="instruction" onBlur={({ target }) => save(target.value)} />
        </Popover>
      )}
    </>
  )
}

test('Escape closes a panel, and a field in it that saves when it is left has saved', async () => {
  const user = userEvent.setup()
  const save = vi.fn()
  render(<Wire save={save} />)
  await user.click(screen.getByText('Wire'))
  await user.type(screen.getByLabelText('instruction'), 'sum it up{Escape}')
  expect(save.mock.calls).toEqual([['sum it up']])
  expect([screen.queryByLabelText('instruction'), document.activeElement]).toEqual([null, screen.getByText('Wire')])
})

/** A label on a page: it closes when it is left, but for the search. */
function Label({ testId }: { testId: string }) {
  const field = useRef<HTMLTextAreaElement>(null)
  const [open, setOpen] = useState(false)
  const [writes, setWrites] = useState(true)
  useEffect(() => hearLeaving(field.current, () => setWrites(false)), [])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the window
    <section onKeyDown={({ key, ctrlKey }) => ctrlKey && key === 'k' && setOpen(true)}>
      {writes && <textarea ref={field} aria-label="note" defaultValue="one" onBlur={(event) => isSearched(event) || setWrites(false)} />}
      <button type="button">page</button>
      {open && (
        <ModalDialog label="Dialog" testId={testId} onClose={() => setOpen(false)}>
          <input aria-label="find" />
        </ModalDialog>
      )}
    </section>
  )
}

test('a label waits for whoever searches or notes a thought, and for nobody who goes elsewhere', async () => {
  const user = userEvent.setup()
  for (const testId of ['command-palette', 'capture-console']) {
    const { unmount } = render(<Label testId={testId} />)
    note().focus()
    await user.keyboard('{Control>}k{/Control}x{Escape} two')
    expect(note().value).toBe('one two')
    await user.keyboard('{Control>}k{/Control}')
    act(() => screen.getByText('page').focus())
    expect(screen.queryByLabelText('note')).toBeNull()
    unmount()
  }
  render(<Label testId="other" />)
  note().focus()
  await user.keyboard('{Control>}k{/Control}')
  expect(screen.queryByLabelText('note')).toBeNull()
})

function Form() {
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const toggle = () => setOpen(!open)
  return (
    <form>
      <textarea aria-label="message" defaultValue="one three" />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its button leaves the keyboard where it is */}
      <div onMouseDown={keepFocus}>
        <button type="button" onClick={toggle}>
          Emoji
        </button>
      </div>
      <button ref={button} type="button" onClick={toggle}>
        Kind
      </button>
      <input aria-label="place" />
      {open && (
        <Popover anchor={button} onClose={toggle}>
          <button type="button" onClick={toggle}>
            Task
          </button>
        </Popover>
      )}
    </form>
  )
}

test('after a button beside the text one types on in mid-word, and after a choice in a form Tab leads to the next field', async () => {
  const user = userEvent.setup()
  render(<Form />)
  const message = screen.getByLabelText<HTMLTextAreaElement>('message')
  await user.click(message)
  message.setSelectionRange(4, 4)
  await user.click(screen.getByText('Emoji'))
  await user.keyboard('{Escape}two ')
  expect(message.value).toBe('one two three')
  await user.click(screen.getByText('Kind'))
  await user.click(screen.getByText('Task'))
  await user.keyboard('{Tab}')
  expect(document.activeElement).toBe(screen.getByLabelText('place'))
})
