import { expect, test } from 'vitest'
import type { SnippetBody } from '../records/snippet.ts'
import { drawSnippetBodyFromDoc } from './drawing.ts'

const square = (id: string) => ({
  id,
  path: {
    subpaths: [
      {
        closed: true,
        nodes: [
          { x: 0, y: 0 },
          { x: 9, y: 0 },
          { x: 9, y: 9 },
        ],
      },
    ],
  },
})
const picture = 'data:image/png;base64,AAAA'

test('a painted layer among the objects of a snippet has an id of its own', () => {
  const layers = [{ id: 'ink', kind: 'raster', src: picture }, { objects: [{ id: 'grp', type: 'group', children: [square('ink')] }] }]
  const { body } = drawSnippetBodyFromDoc({ schemaVersion: 2, layers })
  const [painted, group] = body.objects as { id: string; type: string; children?: { id: string }[] }[]
  expect([painted?.type, group?.children?.[0]?.id]).toEqual(['image', 'ink'])
  expect(painted?.id).not.toBe('ink')
})

test('what of a saved snippet cannot be read is told before it is saved over', () => {
  const broken = { id: 'gone', type: 'image', assetId: 'nowhere' }
  const saved = { kind: 'draw', objects: [square('a'), broken], assets: {}, swatches: [] } as unknown as Extract<
    SnippetBody,
    { kind: 'draw' }
  >
  const { lost } = drawSnippetBodyFromDoc(
    { schemaVersion: 2, artboards: [{ background: { type: 'none' } }], layers: [{ objects: [square('a')] }] },
    saved,
  )
  expect(lost).toEqual(['1 object in the saved snippet could not be read (damaged data, or a picture with no image) and is not kept.'])
})
