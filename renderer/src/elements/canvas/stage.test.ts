import { fireEvent, renderHook } from '@testing-library/react'
import type { MouseEvent } from 'react'
import { expect, test, vi } from 'vitest'
import type { ElementHost } from '../host.ts'
import { openElementMenu } from './elementMenu.ts'
import { useStageClipboard } from './stage.ts'

test('a picture that is pasted while somebody writes goes onto the page, and words go among the words', () => {
  const room = document.body.appendChild(document.createElement('div'))
  room.innerHTML = '<div contenteditable="true" tabindex="0">Title</div>'
  const field = room.firstElementChild as HTMLElement
  field.focus()
  const host = { readOnly: false, words: { current: {} }, focus: vi.fn() } as unknown as ElementHost
  const paste = vi.fn()
  renderHook(() => useStageClipboard(host, { current: room }, { copy: () => false, paste }))

  const files = [new File(['x'], 'sea.png', { type: 'image/png' })]
  fireEvent.paste(field, { clipboardData: { files, getData: () => 'The sea' } })
  expect(paste).not.toHaveBeenCalled()
  fireEvent.paste(field, { clipboardData: { files, getData: () => '' } })
  expect(paste).toHaveBeenCalledOnce()
  expect(host.focus).toHaveBeenCalledOnce()
  room.remove()
})

test('what is selected can be copied and cut from the list of pages beside it', () => {
  const list = document.body.appendChild(document.createElement('button'))
  list.focus()
  const host = { readOnly: false, words: { current: null }, selected: new Set(['a']), changeElements: vi.fn() } as unknown as ElementHost
  const copy = vi.fn(() => true)
  const isBeside = () => document.activeElement === list
  const { unmount } = renderHook(() =>
    useStageClipboard(host, { current: document.createElement('div') }, { copy, paste: vi.fn(), isBeside }),
  )
  fireEvent.copy(list)
  expect([copy.mock.calls.length, vi.mocked(host.changeElements).mock.calls.length]).toEqual([1, 0])
  fireEvent.cut(list)
  expect([copy.mock.calls.length, vi.mocked(host.changeElements).mock.calls.length]).toEqual([2, 1])
  list.blur()
  fireEvent.copy(document.body)
  expect(copy).toHaveBeenCalledTimes(2)
  unmount()
  list.remove()
})

test('the menu that the keyboard asks for is that of what is selected, and the pointer has its own', () => {
  const stage = document.body.appendChild(document.createElement('div'))
  stage.innerHTML = '<div data-slide-canvas><i data-element-id="b"></i></div>'
  const host = { readOnly: false, selected: new Set(['a']), select: vi.fn() } as unknown as ElementHost
  const groupsFor = vi.fn(() => [])
  stage.oncontextmenu = (event) => openElementMenu(event as unknown as MouseEvent, host, groupsFor)
  fireEvent.contextMenu(stage)
  expect(host.select).not.toHaveBeenCalled()
  fireEvent.contextMenu(stage.querySelector('i') as Element, { button: 2 })
  // Beside the page there is nothing.
  fireEvent.contextMenu(stage, { button: 2 })
  expect([groupsFor.mock.calls, vi.mocked(host.select).mock.calls]).toEqual([[['a'], ['b']], [[['b']]]])
  stage.remove()
})
