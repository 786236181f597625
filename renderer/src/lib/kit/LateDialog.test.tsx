import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { typeIntoNext } from '../earlyKeys.ts'
import { EarlyKeys } from './LateDialog.tsx'

afterEach(cleanup)

test('what is typed before an overlay has the focus reaches it whole and in order', async () => {
  const insert = vi.fn()
  document.execCommand = (_, __, text) => insert(text)
  const type = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })
  const { unmount } = render(<EarlyKeys />)
  type('f')
  type('i')
  // Not by a plain key.
  const sign = new InputEvent('beforeinput', { inputType: 'insertText', data: 'é', bubbles: true, cancelable: true })
  expect(document.body.dispatchEvent(sign)).toBe(false)
  unmount()
  type('n')
  const dialog = render(
    <div role="dialog">
      <input />
    </div>,
  )
  dialog.getByRole('textbox').focus()
  type('d')
  await expect.poll(() => insert.mock.calls).toEqual([['fiénd']])
  // From here on the field hears its keys itself.
  expect(type('!')).toBe(true)
})

test('Enter and Tab act on the words before them, and the rest goes where they lead', async () => {
  const done: string[] = []
  document.execCommand = (_, __, text) => Boolean(done.push(`${document.activeElement?.getAttribute('aria-label')}: ${text}`))
  const { unmount } = render(<EarlyKeys />)
  for (const key of ['n', 'e', 'w', 'Enter', 'h', 'i', 'Tab', 'x']) fireEvent.keyDown(document.body, { key })
  unmount()
  const { getByLabelText } = render(
    <div role="dialog">
      <input aria-label="find" onKeyDown={({ key }) => key === 'Enter' && getByLabelText('name').focus()} />
      <input aria-label="name" />
      <textarea aria-label="notes" />
    </div>,
  )
  getByLabelText('find').focus()
  await expect.poll(() => done).toEqual(['find: new', 'name: hi', 'notes: x'])
})

test('what was chosen in an overlay before it had the focus gets the next keys', async () => {
  const written: unknown[] = []
  document.execCommand = (_, __, text) => written.push(text) > 0
  render(<EarlyKeys />).unmount()
  const made = typeIntoNext(async () => {
    await new Promise((done) => setTimeout(done, 50))
    render(<input />)
      .getByRole('textbox')
      .focus()
  })
  for (const key of 'words') fireEvent.keyDown(document.body, { key })
  await made
  await expect.poll(() => written.join(''), { timeout: 2000 }).toBe('words')
})

test('what follows the Enter that ends a dialog is written on behind it', async () => {
  const done: string[] = []
  document.execCommand = (_, __, text) => Boolean(done.push(`${document.activeElement?.getAttribute('aria-label')}: ${text}`))
  const behind = render(<textarea aria-label="text" />).getByRole('textbox')
  behind.focus()
  const { unmount } = render(<EarlyKeys />)
  for (const key of ['o', 'k', 'Enter', 'Enter', 'o', 'n']) fireEvent.keyDown(behind, { key })
  unmount()
  const dialog = render(
    <div role="dialog">
      <textarea aria-label="comment" onKeyDown={() => behind.focus()} />
    </div>,
  )
  dialog.getByLabelText('comment').focus()
  await expect.poll(() => done, { timeout: 3000 }).toEqual(['comment: ok', 'text: o', 'text: n'])
})

test('what follows the Enter that makes something waits for the field of that', async () => {
  const done: string[] = []
  document.execCommand = (_, __, text) => Boolean(done.push(`${document.activeElement?.getAttribute('aria-label')}: ${text}`))
  const { unmount } = render(<EarlyKeys />)
  for (const key of ['n', 'e', 'w', 'Enter', 'h', 'i']) fireEvent.keyDown(document.body, { key })
  unmount()
  const make = async () => {
    dialog.unmount()
    await new Promise((done) => setTimeout(done, 700))
    render(<textarea aria-label="made" />)
      .getByRole('textbox')
      .focus()
  }
  const dialog = render(
    <div role="dialog">
      <input aria-label="find" onKeyDown={({ key }) => key === 'Enter' && void typeIntoNext(make)} />
    </div>,
  )
  dialog.getByRole('textbox').focus()
  await expect.poll(() => done, { timeout: 3000 }).toEqual(['find: new', 'made: h', 'made: i'])
})

test('words typed in a field stay there when the overlay does not take the focus', async () => {
  const insert = vi.fn()
  document.execCommand = (_, __, text) => insert(text)
  const field = render(<textarea />).getByRole('textbox')
  field.focus()
  const { unmount } = render(<EarlyKeys />)
  fireEvent.keyDown(field, { key: 'a' })
  unmount()
  await expect.poll(() => insert.mock.calls).toEqual([['a']])
})

test.each([
  [
    'Escape',
    () => {
      fireEvent.keyDown(document.body, { key: 'f' })
      fireEvent.keyDown(document.body, { key: 'Escape' })
    },
  ],
  ['a press in a text', () => fireEvent.mouseDown(render(<textarea />).getByRole('textbox'))],
])('%s calls off an overlay that is still loading', async (_what, callOff) => {
  const { unmount } = render(<EarlyKeys />)
  callOff()
  // Already meant for the screen below.
  expect(fireEvent.keyDown(document.body, { key: 'n' })).toBe(true)
  unmount()
  const onKey = vi.fn()
  const dialog = render(
    <div role="dialog" onKeyDown={({ key }) => onKey(key)}>
      <input />
    </div>,
  )
  within(dialog.getByRole('dialog')).getByRole('textbox').focus()
  await expect.poll(() => onKey.mock.calls).toEqual([['Escape']])
})

test.each([
  // Its first press chose in a menu that lay over the text.
  ['the second press of a double click', 'below', 2],
  ['a press in its own field', 'own', 1],
])('%s does not call an overlay off', async (_what, field, detail) => {
  const onKey = vi.fn()
  render(<EarlyKeys />).unmount()
  render(
    <>
      <textarea aria-label="below" />
      <div role="dialog" onKeyDown={onKey}>
        <input aria-label="own" />
      </div>
    </>,
  )
  fireEvent.mouseDown(screen.getByLabelText(field), { detail })
  screen.getByLabelText('own').focus()
  await new Promise((done) => setTimeout(done, 100))
  expect(onKey).not.toHaveBeenCalled()
})
