import { expect, test } from 'vitest'
import type { SlideElement } from '../../../shared/slides/types.ts'
import { copySelection, pasteCopy, pasteFrom } from './clipboard.ts'
import type { ElementHost } from './host.ts'
import { insertElements } from './insertElements.ts'

const poster: SlideElement[] = [
  {
    id: 'head',
    type: 'text',
    x: 40,
    y: 0,
    w: 700,
    h: 100,
    z: 1,
    paragraphs: [{ runs: [{ text: 'Opening', fontSize: 80, color: '#000000' }], align: 'left' }],
  },
  { id: 'hours', type: 'table', x: 40, y: 900, w: 700, h: 180, z: 2, cells: [['Room']], fontSize: 20 },
]

function slide(elements: readonly SlideElement[], size = { w: 1280, h: 720 }) {
  let made: SlideElement[] = []
  const host = {
    pageId: 'p',
    chosen: elements,
    elements: [],
    size,
    refresh: () => undefined,
    changeElements: (change: (before: SlideElement[]) => SlideElement[]) => {
      made = change([])
      return true
    },
  } as unknown as ElementHost
  return { host, made: () => made }
}
/** The system's clipboard. */
function clipboard() {
  const held = new Map<string, string>()
  return {
    setData: (type: string, text: string) => held.set(type, text),
    getData: (type: string) => held.get(type) ?? '',
    types: [],
    files: [],
  }
}

test.each(['keys', 'menu'])('a copy of a larger page is wholly on the slide, by %s', (way) => {
  const data = clipboard() as unknown as DataTransfer
  copySelection(slide(poster, { w: 794, h: 1123 }).host, data)
  const { host, made } = slide([])
  if (way === 'keys') pasteFrom(host, data)
  else pasteCopy(host)
  const [head, hours] = made()
  expect(hours?.y).toBeGreaterThan(500)
  expect((hours?.y ?? 0) + (hours?.h ?? 0)).toBeLessThanOrEqual(721)
  expect(head).toMatchObject({ paragraphs: [{ runs: [{ fontSize: 53 }] }] })
})

test('what reaches over the edges of its own slide keeps its size on the next', () => {
  const data = clipboard() as unknown as DataTransfer
  const sky: SlideElement = { id: 'sky', type: 'shape', shape: 'rect', x: -20, y: -20, w: 1320, h: 760, z: 1 }
  copySelection(slide([sky]).host, data)
  const { host, made } = slide([])
  pasteFrom(host, data)
  expect(made()).toMatchObject([{ w: 1320, h: 760 }])
})

test('what comes from elsewhere covers no words where there is room beside them', () => {
  const title: SlideElement = { id: 'title', type: 'shape', shape: 'rect', x: 140, y: 280, w: 1000, h: 130, z: 1 }
  const { host, made } = slide([])
  insertElements({ ...host, elements: [title] }, [
    { id: 'means', type: 'table', x: 0, y: 0, w: 540, h: 80, z: 1, cells: [['25.4']], fontSize: 18 },
  ])
  const [{ y = 0, h = 0 } = {}] = made()
  expect(y >= 410 || y + h <= 280).toBe(true)
})
