import { expect, test, vi } from 'vitest'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { embedsAsPictures } from './embedPictures.ts'

vi.mock('../lib/pastePayload/drawMarkup.ts', async (original) => ({
  ...(await original<object>()),
  drawAsPixels: async (address: string) => `data:image/png,${/Joan/.exec(address)}`,
}))

test('a diagram on a slide goes to files and paper as a picture in its place, and a work widget stays', async () => {
  const body = { nodes: [{ id: 'a', label: 'Joan', x: 0, y: 0, w: 120, h: 48 }], edges: [] }
  answerCalls({ documents: { get: (id) => (id === 'map' ? ({ docType: 'map', title: 'Who', body } as never) : null) } })
  const place = { id: 'e', type: 'widget' as const, x: 10, y: 20, w: 300, h: 200, z: 1 }
  const elements = ['doc:map', 'doc:gone', 'timer'].map((widgetId) => ({ ...place, widgetId }))
  const draw = await embedsAsPictures(elements)
  const picture = { ...place, type: 'image', src: 'data:image/png,Joan', alt: 'Who', fit: 'contain' }
  expect(elements.map(draw)).toEqual([picture, ...elements.slice(1)])
})
