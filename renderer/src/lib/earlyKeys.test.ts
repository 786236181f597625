import { fireEvent } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { giveKeys, keepEarlyKey, keepKeys, typeIntoNext, typeIntoScreen, typeOnBehind, typeOnScreen } from './earlyKeys.ts'

const field = (name: string) => {
  const made = document.createElement('input')
  made.name = name
  document.body.append(made)
  return made
}
const type = (text: string, more: KeyboardEventInit = {}) => {
  for (const key of text) fireEvent.keyDown(document.activeElement ?? document.body, { key, ...more })
}
const pictures = () => new Promise((done) => setTimeout(done, 100))

beforeEach(() => {
  document.execCommand = (_command, _ui, text = '') => {
    const { activeElement } = document
    if (activeElement instanceof HTMLInputElement) activeElement.value += text
    return true
  }
})
afterEach(() => document.body.replaceChildren())

test('what is typed before the field is there goes into it, and not what the press itself still repeats', async () => {
  const made = typeIntoNext(async () => {
    type('n', { repeat: true })
    type('ab')
    await pictures()
    field('new').focus()
  })
  await made
  await expect.poll(() => document.querySelector('input')?.value).toBe('ab')
})

test('a desk that is still loading hears every letter, and what the first one adds gets the others in their order', async () => {
  const shown = Promise.withResolvers<void>()
  const commands: string[] = []
  const hear = (event: KeyboardEvent) => {
    if (document.querySelector('input') || keepEarlyKey(event)) return
    commands.push(event.key)
    void giveKeys(keepKeys(), () => field('new').focus())
  }
  const screen = typeOnScreen(shown.promise)
  type('buy milk')
  document.body.addEventListener('keydown', hear)
  shown.resolve()
  await screen
  document.body.removeEventListener('keydown', hear)
  await expect.poll(() => document.querySelector('input')?.value, { timeout: 2000 }).toBe('uy milk')
  expect(commands).toEqual(['b'])
})

test('a letter that opens the next field is the first one in it', async () => {
  const map = document.createElement('div')
  map.tabIndex = 0
  map.onkeydown = ({ key, target }) => {
    if (target === map) field('next').focus()
    else if (key === 'Enter') map.focus()
  }
  document.body.append(map)
  await typeIntoNext(async () => {
    for (const key of ['a', 'b', 'Enter', 'c', 'd']) fireEvent.keyDown(document.activeElement ?? document.body, { key })
    await pictures()
    map.append(field('first'))
    map.querySelector('input')?.focus()
  })
  await expect.poll(() => [...document.querySelectorAll('input')].map(({ value }) => value).sort()).toEqual(['ab', 'cd'])
})

test('what is pasted before the field is there stands among the letters in its order', async () => {
  await typeIntoNext(async () => {
    type('a')
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', ' copied ')
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    type('b')
    await pictures()
    field('new').focus()
  })
  await expect.poll(() => document.querySelector('input')?.value).toBe('a copied b')
})

test('the text that one was in when it was asked for from a menu gets nothing of it', async () => {
  const older = field('older')
  older.focus()
  await typeIntoNext(async () => {
    type('ab')
    await pictures()
    field('new').focus()
  })
  await expect.poll(() => [...document.querySelectorAll('input')].map(({ value }) => value)).toEqual(['', 'ab'])
})

test('whoever goes to another field meanwhile finds none of it there', async () => {
  const older = field('older')
  await typeIntoNext(async () => {
    type('ab')
    fireEvent.pointerDown(older)
    older.focus()
    await pictures()
  })
  await pictures()
  expect(older.value).toBe('')
})

test('a name is there before a press elsewhere closes its field', async () => {
  const names: string[] = []
  await typeIntoNext(async () => {
    type('ab')
    const name = field('name')
    name.onblur = () => {
      names.push(name.value)
      name.remove()
    }
    name.focus()
  })
  fireEvent.pointerDown(document.body)
  // A browser takes the keyboard away once all that heard the press is done.
  for (let step = 0; step < 10; step++) await Promise.resolve()
  ;(document.activeElement as HTMLElement).blur()
  expect(names).toEqual(['ab'])
})

test('of things that are asked for in a row each gets its own words', async () => {
  const add = (name: string) => {
    fireEvent.pointerDown(document.body)
    const made = typeIntoNext(async () => {
      await pictures()
      // It is drawn a little later.
      setTimeout(() => field(name).focus(), 30)
    })
    type(name)
    return made
  }
  await Promise.all(['ab', 'cd', 'ef'].map(add))
  await expect.poll(() => [...document.querySelectorAll('input')].map(({ value }) => value)).toEqual(['ab', 'cd', 'ef'])
})

test('when nothing was made the keyboard is free again', async () => {
  await typeIntoNext(async () => null)
  expect(fireEvent.keyDown(document.body, { key: 'a' })).toBe(true)
})

test('a screen that opens with its field gets what is typed on the way, also past the text that one comes from', async () => {
  const older = field('older')
  older.focus()
  const opened = typeIntoScreen()
  type('ab')
  await pictures()
  const input = field('new')
  input.focus()
  type('c')
  await opened
  await expect.poll(() => [older.value, input.value]).toEqual(['', 'abc'])
})

test('a screen whose code loads slowly gets what is typed as well', async () => {
  const shown = Promise.withResolvers<void>()
  const opened = typeIntoScreen(shown.promise)
  type('ab')
  const now = performance.now.bind(performance)
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + 5000)
  await pictures()
  const input = field('new')
  input.focus()
  shown.resolve()
  await opened
  clock.mockRestore()
  expect(input.value).toBe('ab')
})

test('a screen without a field leaves the words to the text in which somebody still writes', async () => {
  const message = field('message')
  message.focus()
  const opened = typeIntoScreen()
  type('ab')
  await opened
  expect(message.value).toBe('ab')
})

test('on the way to a screen a key that begins no word is free, and so are all after it', async () => {
  void typeIntoScreen()
  for (const key of ['Tab', 'a']) expect(fireEvent.keyDown(document.body, { key })).toBe(true)
})

test('what is typed while a dialog finishes goes on in the text behind it, once it is closed', async () => {
  const behind = field('behind')
  const dialog = field('in the dialog')
  dialog.focus()
  const sent: string[] = []
  behind.addEventListener('keydown', ({ key }) => key === 'Enter' && sent.push(behind.value))
  await typeOnBehind(async () => {
    fireEvent.keyDown(dialog, { key: 'Enter' })
    type('ab')
    await pictures()
    type('c')
    dialog.remove()
    behind.focus()
  })
  type('d')
  await expect.poll(() => behind.value).toBe('abcd')
  expect(sent).toEqual([])
  // With nothing to write in, they are no commands either.
  const heard: string[] = []
  addEventListener('keydown', ({ key }) => heard.push(key), { once: true })
  behind.remove()
  await typeOnBehind(async () => type('n'))
  await pictures()
  type('x')
  expect(heard).toEqual(['x'])
})
