import { act, renderHook } from '@testing-library/react'
import type { KeyboardEvent } from 'react'
import { expect, test, vi } from 'vitest'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import type { ElementHost } from '../host.ts'
import { useStageKeys } from './stageKeys.ts'

const element = { id: 'a', type: 'shape', shape: 'rect', x: 0, y: 0, w: 9, h: 9, z: 1 } as const satisfies SlideElement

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
  const host = { readOnly: false, single: element, selected: new Set(['a']), focus: vi.fn() } as unknown as ElementHost
  const arm = (next: string) => {
    armed = next
  }
  const options = { host, commands: new Map(), command: () => undefined, hasTool: () => armed !== 'select', arm, turnPage: vi.fn() }
  const { result } = renderHook(() => useStageKeys(options))
  for (const [key, timeStamp] of keys) {
    const nativeEvent = new globalThis.KeyboardEvent('keydown', { key })
    const event = { key, timeStamp, nativeEvent, preventDefault: vi.fn(), stopPropagation: vi.fn() } as unknown as KeyboardEvent
    act(() => result.current.onKeyDown(event))
  }
  expect([result.current.opening?.typed, armed]).toEqual([typed, tool])
})
