import { expect, test } from 'vitest'
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { rectanglePath } from '../../../../shared/draw/geometry/path.ts'
import { seededDrawing } from '../../../../shared/draw/seededDrawing.ts'
import { selectDrawAnchors, selectedAnchorIndex, showsAnchorHandles } from './anchorSelection.ts'
import { TestHand } from './testStudio.ts'

test('anchors are chosen one by one, and a path without a choice of its own has them all', () => {
  const blank = seededDrawing(0)
  const objects = ['a', 'b', 'c'].map((id) => ({ id, type: 'path', path: rectanglePath({ x: 0, y: 0, w: 9, h: 9 }) }))
  const layers = blank.layers.slice(0, 1).map((layer) => ({ ...layer, objects }))
  const { studio } = new TestHand({ ...blank, layers } as unknown as DrawDocV2)
  const at = (id: string, ni: number) => ({ id, si: 0, ni })
  selectDrawAnchors(studio, [at('a', 1), at('a', 1), at('a', 9), at('gone', 0), at('b', 0)], { whole: ['b'], keepEmpty: ['a', 'c'] })
  const state = studio.get()
  expect([state.selection, state.anchors]).toEqual([['b', 'a', 'c'], { a: [[0, 1]], c: [] }])
  const index = selectedAnchorIndex(state)
  expect([index.count, index.has(at('a', 1)), index.has(at('a', 2)), index.has(at('b', 3)), index.has(at('c', 0))]).toEqual([
    5,
    true,
    false,
    true,
    false,
  ])
  expect([0, 1, 2, 3].map((ni) => showsAnchorHandles(state, at('a', ni)))).toEqual([true, true, true, false])
  expect(showsAnchorHandles({ ...state, pathPrefs: { ...state.pathPrefs, showHandles: false } }, at('a', 1))).toBe(false)
})
