import { fireEvent, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { ElementHost } from '../host.ts'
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
  const { unmount } = renderHook(() => useStageClipboard(host, { current: document.createElement('div') }, { copy, paste: vi.fn(), isBeside }))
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
