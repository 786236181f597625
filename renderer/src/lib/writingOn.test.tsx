import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { giveKeys, keepEarlyKey, keepKeys } from './earlyKeys.ts'
import { NameField } from './NameField.tsx'
import { followPresses, isWritingOn } from './writingOn.ts'

let end: () => void
beforeEach(() => {
  end = followPresses()
  document.body.insertAdjacentHTML(
    'beforeend',
    '<main><input id="old"><select id="kind"></select><div id="text" contenteditable="true" tabindex="0"><p>Words <a>a link</a></p></div></main>',
  )
})
afterEach(() => {
  end()
  cleanup()
  document.body.replaceChildren()
})
const find = (selector: string) => document.querySelector<HTMLElement>(selector) as HTMLElement
const type = (key: string, more: KeyboardEventInit = {}) => fireEvent.keyDown(document.activeElement ?? document.body, { key, ...more })

test.each([
  ['a letter', '#old', () => type('a'), true],
  ['a press in the text', '#text', () => fireEvent.pointerDown(find('p')), true],
  ['a link in it, which may be what opens something', '#text', () => fireEvent.pointerDown(find('a')), false],
  ['Enter, which may be what asked for something', '#old', () => type('Enter'), false],
  ['a command', '#old', () => type('k', { ctrlKey: true }), false],
  ['a list of choices, which may be what makes something', '#kind', () => fireEvent.pointerDown(find('#kind')), false],
  ['a press beside the field', '#old', () => fireEvent.pointerDown(document.body), false],
])('%s', (_what, selector, act, isWriting) => {
  find(selector).focus()
  act()
  expect(isWritingOn()).toBe(isWriting)
})

test('a letter that reaches its field late is no writing on after what was pressed since', async () => {
  document.execCommand = () => true
  const own = keepKeys()
  keepEarlyKey(new KeyboardEvent('keydown', { key: 'a' }))
  await new Promise((done) => setTimeout(done, 5))
  await giveKeys(own, () => {
    fireEvent.pointerDown(find('a'))
    find('#old').focus()
  })
  expect(isWritingOn()).toBe(false)
})

test('a name that is asked for late leaves the keyboard to whoever went on writing', async () => {
  const done = vi.fn()
  find('#old').focus()
  type('a')
  render(<NameField start="New folder" onDone={done} />)
  expect(document.activeElement?.id).toBe('old')
  await vi.waitFor(() => expect(done).toHaveBeenCalledWith('New folder', false))
  cleanup()
  // Asked for with a key or a press, it has the keyboard.
  type('F2')
  render(<NameField start="New folder" onDone={done} />)
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Name' }))
})
