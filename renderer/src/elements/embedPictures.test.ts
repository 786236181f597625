import { expect, test, vi } from 'vitest'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { embedsAsPictures } from './embedPictures.ts'

vi.mock('../lib/pastePayload/drawMarkup.ts', async (original) => ({
  ...(await original<object>()),
  drawAsPixels: async (address: string) => (/section/.test(address) ? address : `data:image/png,${/Joan/.exec(address)}`),
}))

test('a diagram or table on a slide goes to files and paper as a picture in its place, and a timer stays', async () => {
  const body = { nodes: [{ id: 'a', label: 'Joan', x: 0, y: 0, w: 120, h: 48 }], edges: [] }
  const columns = [{ id: 'a', type: 'text-short', label: 'Joan', config: {} }]
  answerCalls({
    documents: { get: (id) => (id === 'map' ? ({ docType: 'map', title: 'Who', body } as never) : null) },
    widgets: { get: (id) => ({ id, kind: id, title: 'Who', content: 't', layout: null }) as never },
    nodes: { get: () => null },
    tables: { get: () => ({ id: 't', schema: { columns } }) as never, listNamedRows: () => [] },
  })
  const place = { id: 'e', type: 'widget' as const, x: 10, y: 20, w: 300, h: 200, z: 1 }
  const elements = ['doc:map', 'table', 'doc:gone', 'timer'].map((widgetId) => ({ ...place, widgetId }))
  const draw = await embedsAsPictures(elements)
  const picture = { ...place, type: 'image', src: 'data:image/png,Joan', alt: 'Who', fit: 'contain' }
  expect(elements.map(draw)).toEqual([picture, picture, ...elements.slice(2)])
})

test('a slide on a page goes to paper with its ground, whatever stands on it', async () => {
  const slide = { id: 's', schemaVersion: 2, elements: [{ id: 'b', type: 'shape', shape: 'rect', x: 0, y: 0, w: 9, h: 9, z: 1 }] }
  const notes = { id: 't', type: 'text', x: 0, y: 0, w: 99, h: 9, z: 1, paragraphs: [{ runs: [{ text: 'Joan & Radu' }] }] }
  const body = { schemaVersion: 2, theme: 'midnight', slides: [{ ...slide, elements: [...slide.elements, notes] }] }
  answerCalls({ documents: { get: () => ({ docType: 'slides', title: 'Talk', body }) as never } })
  const element = { id: 'e', type: 'widget' as const, x: 10, y: 20, w: 300, h: 200, z: 1, widgetId: 'doc:talk' }
  const [{ src }] = [element].map(await embedsAsPictures([element])) as unknown as [{ src: string }]
  const { documentElement } = new DOMParser().parseFromString(decodeURIComponent(src.replace(/^[^,]*,/, '')), 'image/svg+xml')
  expect(documentElement.textContent).toContain('Joan & Radu')
  expect(documentElement.querySelector('section')?.getAttribute('style')).toContain('#0f172a')
})
