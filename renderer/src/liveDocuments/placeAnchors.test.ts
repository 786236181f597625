import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { LiveBody } from './liveBody.ts'
import type { LiveDocument } from './liveDocument.ts'
import { anchorHere, nameOfPlace, placeOfAnchor } from './placeAnchors.ts'

const sheets = (...rows: string[][]) => ({ sheets: [{ id: 's', name: 'Costs', columns: ['A', 'B'], rows }] })

test('a comment stays at its cell when rows come in above it, and goes with it', () => {
  const body = new LiveBody('sheet', new Y.Doc(), {})
  const [first, second] = [
    ['Tea', '3'],
    ['Milk', '2'],
  ]
  body.change(() => sheets(first ?? [], second ?? []))
  const live = { docType: 'sheet', body, people: { here: { page: 's', items: ['1', '1'] } } } as unknown as LiveDocument
  const anchor = anchorHere(live)
  const rows = () => (body.body as ReturnType<typeof sheets>).sheets[0]?.rows ?? []
  const place = () => placeOfAnchor(live, anchor)
  expect(nameOfPlace(live, place() ?? { page: '', items: [] })).toBe('B2')
  body.change(() => sheets(['Bread', '4'], ...rows()))
  expect(nameOfPlace(live, place() ?? { page: '', items: [] })).toBe('B3')
  body.change(() => sheets(...rows().slice(0, 2)))
  expect(place()).toBeNull()
})
