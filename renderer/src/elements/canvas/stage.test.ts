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
