import { act, renderHook } from '@testing-library/react'
import type { KeyboardEvent } from 'react'
import { expect, test, vi } from 'vitest'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import type { ElementHost } from '../host.ts'
import { useStageKeys } from './stageKeys.ts'

const element = { id: 'a', type: 'shape', shape: 'rect', x: 0, y: 0, w: 9, h: 9, z: 1 } as const satisfies SlideElement
const page = { readOnly: false, pageId: 'p', elements: [element], single: element, selected: new Set(['a']) }
const press = (onKeyDown: (event: KeyboardEvent) => void, key: string, timeStamp = 0) => {
  const nativeEvent = new globalThis.KeyboardEvent('keydown', { key })
  const event = { key, timeStamp, nativeEvent, preventDefault: vi.fn(), stopPropagation: vi.fn() } as unknown as KeyboardEvent
  act(() => onKeyDown(event))
}
const noCommands = { commands: new Map(), command: () => undefined, turnPage: vi.fn() }

test.each<[string, readonly (readonly [key: string, at: number])[], string | undefined, string]>([
  [
    'a word',
    [
      ['T', 0],
      ['e', 90],
    ],
    'T',
    'select',
  ],
  [
    'a word that is typed slowly',
    [
      ['T', 0],
      ['e', 2000],
    ],
    'T',
    'select',
  ],
  [
    'capitals, each with Shift',
    [
      ['Shift', 0],
      ['L', 50],
      ['Shift', 200],
      ['T', 250],
    ],
    'L',
    'select',
  ],
  [
    'a word whose second letter has an accent of its own key',
    [
      ['M', 0],
      ['Dead', 60],
      ['e', 120],
    ],
    'M',
    'select',
  ],
  [
    'one tool, and then another',
    [
      ['t', 0],
      ['m', 2000],
    ],
    undefined,
    'rect',
  ],
])('letters on a selected shape: %s', (_, keys, typed, tool) => {
  let armed = 'select'
  const host = { ...page, focus: vi.fn() } as unknown as ElementHost
  const arm = (next: string) => {
    armed = next
  }
  const { result } = renderHook(() => useStageKeys({ ...noCommands, host, hasTool: () => armed !== 'select', arm }))
  for (const [key, at] of keys) press(result.current.onKeyDown, key, at)
  expect([result.current.opening?.typed, armed]).toEqual([typed, tool])
})

test.each([
  ['is gone, and comes back', { elements: [] }],
  ['has a copy on the page that is shown', { pageId: 'copy' }],
])('what began the writing is not typed once more when a step back leads where the shape %s', (_, after) => {
  const host = { ...page, focus: vi.fn() } as unknown as ElementHost
  const { result, rerender } = renderHook(() => useStageKeys({ ...noCommands, host, hasTool: () => false, arm: vi.fn() }))
  for (const key of ['L', 'a']) press(result.current.onKeyDown, key)
  expect(result.current.opening?.typed).toBe('L')
  Object.assign(host, after)
  rerender()
  expect(result.current.editing).toBeNull()
  Object.assign(host, page)
  rerender()
  expect(result.current.editing).toBeNull()
})
