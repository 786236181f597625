/*
 * Checks the page operations on one shared diagram of three pages, and the making of new shapes.
 * Page 0 lies in the body and the others in `pages`, so the cases centre on what happens when a
 * page crosses that border. Results are compared as short strings of page name and node ids, and
 * by identity where nothing may change.
 */
import { describe, expect, test } from 'vitest'
import { normalizeBody } from './body.ts'
import {
  addDiagramPage,
  createDiagramShape,
  diagramPageAt,
  diagramPageIndex,
  diagramPageList,
  moveDiagramPage,
  removeDiagramPage,
  replaceDiagramPage,
} from './pages.ts'
import type { MapBody } from './types.ts'

/**
 * Freezes the nested parts too. Modules run in strict mode, so an operation that wrote to the
 * shared body would throw.
 */
const freeze = <T>(value: T): T => {
  for (const part of Object.values(value ?? {})) if (typeof part === 'object') freeze(part)
  return Object.freeze(value)
}
const page = (id: string, more: object = {}) => ({ id, name: id.toUpperCase(), nodes: [{ id }], edges: [], ...more })
/**
 * Only the first page has layers, and `b` has no viewport while `c` has one; the removal and
 * filling tests rely on this.
 */
const body = freeze(
  normalizeBody({ nodes: [{ id: 'a' }], viewport: { x: 7 }, layers: [{ id: 'l' }], pages: [page('b'), page('c', { viewport: { x: 9 } })] }),
)
const order = (of: MapBody) => diagramPageList(of).map((each) => `${each.name}:${each.nodes.map((node) => node.id)}`)

describe('the pages of a diagram', () => {
  // The last two rows name a page that doesn't exist, so the order stays.
  test.each([
    [0, 0, ['Page 1:a', 'B:b', 'C:c']],
    [0, 2, ['B:b', 'C:c', 'Page 1:a']],
    [2, 0, ['C:c', 'Page 1:a', 'B:b']],
    [1, 2, ['Page 1:a', 'C:c', 'B:b']],
    [0, 3, ['Page 1:a', 'B:b', 'C:c']],
    [-1, 1, ['Page 1:a', 'B:b', 'C:c']],
  ])('moved from %s to %s', (from, to, expected) => {
    const moved = moveDiagramPage(body, from, to, 1_000)
    expect(order(moved)).toEqual(expected)
    expect(normalizeBody(moved)).toEqual(moved)
    // Page 1 still in front means that nothing moved or that the move began further back. Once it
    // leaves the body it needs a stored id, made from the time: 1000 in base 36 is `rs`.
    if (expected[0] === 'Page 1:a') expect(moved === body || from > 0).toBe(true)
    else expect(moved.pages?.find((each) => each.name === 'Page 1')?.id).toBe('page-rs')
  })

  test('the next page takes the place of a removed first one', () => {
    const second = removeDiagramPage(body, 0)
    expect(order(second)).toEqual(['B:b', 'C:c'])
    // `b` brings no viewport, so the body's x of 7 stays, but the layers go with the removed page.
    expect([second.viewport.x, 'layers' in second]).toEqual([7, false])
    const third = removeDiagramPage(second, 0)
    expect([order(third), third.viewport.x, 'pages' in third]).toEqual([['C:c'], 9, false])
    // The only page left can't be removed, and the same object comes back.
    expect(removeDiagramPage(third, 0)).toBe(third)
    expect(order(removeDiagramPage(body, 2))).toEqual(['Page 1:a', 'B:b'])
  })

  test('are filled one at a time', () => {
    const content = { nodes: [], edges: [], layers: [] }
    const first = replaceDiagramPage(body, 0, content)
    expect([order(first), 'layers' in first, first.pages]).toEqual([['Page 1:', 'B:b', 'C:c'], false, body.pages])
    const last = replaceDiagramPage(body, 2, content)
    // Page 2 is `pages[1]`; it keeps its viewport because the new content has none.
    expect([order(last), last.pages?.[1]?.viewport?.x]).toEqual([['Page 1:a', 'B:b', 'C:'], 9])
    expect(last.pages?.[0]).toBe(body.pages?.[0])
    expect(replaceDiagramPage(body, 5, content)).toBe(body)
  })

  test('can be added until there are as many as are kept', () => {
    let full = body
    // The loop ends when adding returns undefined. The first page added has number 3 and is called
    // `Page 4`.
    for (let added = addDiagramPage(full); added; added = addDiagramPage(full)) {
      full = added.body
      expect(diagramPageAt(full, added.page)?.name).toBe(`Page ${added.page + 1}`)
    }
    expect(normalizeBody(full)).toEqual(full)
    // The first page in the body and 100 in `pages`.
    expect(diagramPageList(full)).toHaveLength(101)
    expect([diagramPageIndex(full, 'c'), diagramPageIndex(full, 'x'), diagramPageIndex(full, '')]).toEqual([2, -1, 0])
  })
})

test('a new shape carries its own label and colour', () => {
  expect(createDiagramShape('bpmn-start-event', 1, 2, { label: 'Go' }, 'n')).toEqual({
    id: 'n',
    x: 1,
    y: 2,
    label: 'Go',
    shape: 'bpmn-start-event',
    color: '#16A34A',
  })
  expect(createDiagramShape('decision', 0, 0)).toMatchObject({ label: 'Decision?', color: '#2563eb' })
})
