import { fireEvent } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { typeIntoNext, typeOnBehind } from './earlyKeys.ts'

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

test('when nothing was made the keyboard is free again', async () => {
  await typeIntoNext(async () => null)
  expect(fireEvent.keyDown(document.body, { key: 'a' })).toBe(true)
})

test('what is typed while a dialog finishes goes on in the text behind it, once it is closed', async () => {
  const behind = field('behind')
  const dialog = field('in the dialog')
  dialog.focus()
  await typeOnBehind(async () => {
    type('ab')
    await pictures()
    type('c')
    dialog.remove()
    behind.focus()
  })
  type('d')
  await expect.poll(() => behind.value).toBe('abcd')
  // With nothing to write in, they are no commands either.
  const heard: string[] = []
  addEventListener('keydown', ({ key }) => heard.push(key), { once: true })
  behind.remove()
  await typeOnBehind(async () => type('n'))
  await pictures()
  type('x')
  expect(heard).toEqual(['x'])
})
