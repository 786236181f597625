import { expect, test } from 'vitest'
import { solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawDocV2, DrawNode } from '../../../../shared/draw/doc/types.ts'
import { rectanglePath } from '../../../../shared/draw/geometry/path.ts'
import type { DrawScene } from '../../../../shared/draw/scene/types.ts'
import { seededDrawing } from '../../../../shared/draw/seededDrawing.ts'
import { undoKeys } from '../../lib/computerWords.ts'
import { TestHand } from '../core/testStudio.ts'
import { previewSceneSvg } from './apply.ts'

const rect = (x: number) => ({ shape: { kind: 'rect' as const, x, y: 0, w: 10, h: 10 }, fill: '#123456' })
const scene: DrawScene = { name: 'Badge', items: [rect(0), rect(20)] }
const shape = (id: string): DrawNode => ({ id, type: 'path', path: rectanglePath({ x: 0, y: 0, w: 50, h: 50 }), fill: solid('#000000') })

test('art comes onto a layer of its own, or takes the place of what it was made from', () => {
  const blank = seededDrawing(0, [800, 600])
  const layers = blank.layers.slice(0, 1).map((layer) => ({ ...layer, objects: ['a', 'b', 'c'].map(shape) }))
  const hand = new TestHand({ ...blank, layers, activeLayerId: layers[0]?.id } as DrawDocV2)
  const { studio } = hand
  const counts = () => studio.doc().layers.map((layer) => (layer.kind === 'vector' ? layer.objects.length : layer.name))
  expect(previewSceneSvg(studio.doc(), scene)).toContain('#123456')
  studio.run('ai.applyScene', { scene })
  expect([counts(), studio.doc().layers[1]?.name, studio.get().selection.length]).toEqual([[3, 2], 'Badge', 2])
  studio.history.undo()
  studio.run('ai.applyScene', { scene, replaceIds: ['a', 'b'] })
  expect(hand.objects.map(({ id }) => id).indexOf('c')).toBe(2)
  expect([counts(), studio.get().status]).toEqual([[3], `Replaced 2 objects. Undo (${undoKeys}) puts them back.`])
  // Nothing of what it was made from is there any more.
  studio.run('ai.applyScene', { scene, replaceIds: ['a'] })
  expect(counts()).toEqual([3, 2])
  studio.run('ai.applyPaint', { dataUrl: 'data:image/png;base64,AAAA', name: 'Dusk' })
  expect(counts()).toEqual([3, 2, 'Dusk'])
  studio.run('ai.applyPaint', { dataUrl: 'https://example.org/a.png', name: 'Away' })
  expect(counts()).toHaveLength(3)
})
