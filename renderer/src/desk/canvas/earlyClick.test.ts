import { fireEvent } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { keepEarlyKey } from '../../lib/earlyKeys.ts'
import { keepEarlyClick } from './earlyClick.ts'

const commands = vi.fn()
const onKey = (event: KeyboardEvent) => {
  if (event.target instanceof HTMLTextAreaElement) return
  if (keepEarlyKey(event)) event.preventDefault()
  else commands(event.key)
}
addEventListener('keydown', onKey)
const type = (text: string) => {
  for (const key of text) fireEvent.keyDown(document.activeElement ?? document.body, { key })
}

/** A widget at rest, just clicked. `wake` gives it its body. */
function clickAtRest(kind: string) {
  document.body.innerHTML = `<div data-widget-id="w" data-widget-kind="${kind}"><div data-widget-body data-at-rest><p>Clay</p></div></div>`
  const words = document.querySelector('p') as Element
  words.addEventListener('pointerdown', (press) => keepEarlyClick(press as PointerEvent), { once: true })
  fireEvent.pointerDown(words, { button: 0 })
  fireEvent.pointerUp(words)
  return function wake(body: string) {
    document.body.firstElementChild?.replaceChildren(document.createRange().createContextualFragment(`<div data-widget-body>${body}</div>`))
    document.elementFromPoint = () => document.querySelector('[data-widget-body] > *')
  }
}

afterEach(() => {
  commands.mockClear()
  document.body.replaceChildren()
})

test('what is typed after a click on a waking widget waits for its body and arrives in order', async () => {
  document.execCommand = (_command, _ui, text = '') => {
    const field = document.activeElement as HTMLTextAreaElement
    field.value += text
    // The next key is pressed while the first ones are still being written.
    if (field.value === 'te') type('a')
    return true
  }
  const wake = clickAtRest('note')
  type('te')
  await new Promise((done) => setTimeout(done, 50))
  wake('<textarea></textarea>')
  const field = document.querySelector('textarea') as HTMLTextAreaElement
  await expect.poll(() => field.value).toBe('tea')
  expect(commands).not.toHaveBeenCalled()
})

test('where nothing can be written one key stays a command, and words add nothing', async () => {
  const wake = clickAtRest('image')
  type('t')
  wake('<img>')
  await expect.poll(() => commands.mock.calls).toEqual([['t']])
  commands.mockClear()
  clickAtRest('image')('<img>')
  type('tea')
  await expect
    .poll(() => {
      type('?')
      return commands.mock.calls[0]
    })
    .toEqual(['?'])
})
