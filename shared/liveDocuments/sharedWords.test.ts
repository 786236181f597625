// People who write in the same words, and begin the same things, at the same moment.
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { seededRandom } from '../draw/seededRandom.ts'
import { seedLiveDocument } from './seed.ts'
import { type Fields, SharedBody } from './sharedBody.ts'

interface Run {
  text: string
  bold?: true
}
interface Shape {
  id: string
  label?: string
  paragraphs?: { runs: Run[]; align?: string }[]
  cells?: string[][]
  style?: object
}
interface Body {
  shapes: Shape[]
  pages?: { id: string }[]
}
const START: Body = {
  shapes: [
    {
      id: 'a',
      label: 'Plan',
      paragraphs: [{ align: 'center', runs: [{ text: 'Spring ' }, { text: 'fair', bold: true }] }, { runs: [{ text: 'May' }] }],
    },
    {
      id: 'b',
      cells: [
        ['', ''],
        ['', ''],
      ],
    },
  ],
}

class Person {
  readonly doc = new Y.Doc()
  readonly shared = new SharedBody(this.doc)
  get body(): Body {
    return this.shared.value as unknown as Body
  }
  shape(id: string): Shape {
    return this.body.shapes.find((shape) => shape.id === id) as Shape
  }
  change(id: string, change: (shape: Shape) => Partial<Shape>): void {
    this.edit((body) => ({ ...body, shapes: body.shapes.map((shape) => (shape.id === id ? { ...shape, ...change(shape) } : shape)) }))
  }
  edit(next: (body: Body) => Body): void {
    this.shared.change((body) => next(body as unknown as Body) as unknown as Fields, this)
  }
}
async function people(count = 2): Promise<Person[]> {
  const start = await seedLiveDocument('x', (doc) => new SharedBody(doc).change(() => START as unknown as Fields, 'seed'))
  const all = Array.from({ length: count }, () => new Person())
  for (const { doc } of all) Y.applyUpdate(doc, start, 'remote')
  return all
}
function meet(all: readonly Person[]): void {
  for (const one of all) for (const other of all) if (one !== other) Y.applyUpdate(other.doc, Y.encodeStateAsUpdate(one.doc), 'remote')
}
const wordsOf = ({ paragraphs = [] }: Shape) => paragraphs.map(({ runs }) => runs.map(({ text }) => text).join('')).join('|')

test('both write in one text, one makes it bold, and all of it is there for both', async () => {
  const [ann, ben] = (await people()) as [Person, Person]
  ann.change('a', ({ label }) => ({ label: `Our ${label}` }))
  ben.change('a', ({ label }) => ({ label: `${label} B` }))
  ann.change('a', ({ paragraphs = [] }) => ({
    paragraphs: paragraphs.map((one) => ({ ...one, runs: one.runs.map((run) => ({ ...run, bold: true })) })),
  }))
  ben.change('a', ({ paragraphs = [] }) => ({
    paragraphs: [...paragraphs.slice(0, 1), { runs: [{ text: 'May 4' }] }, { runs: [{ text: 'Bring 🌷' }] }],
  }))
  meet([ann, ben])
  expect(ann.body).toEqual(ben.body)
  const shape = ann.shape('a')
  expect([shape.label, wordsOf(shape), shape.paragraphs?.[0]]).toEqual([
    'Our Plan B',
    'Spring fair|May 4|Bring 🌷',
    { align: 'center', runs: [{ text: 'Spring fair', bold: true }] },
  ])
})

test('what both begin at the same moment is one thing with both people’s work in it', async () => {
  const [ann, ben] = (await people()) as [Person, Person]
  for (const [person, name, at] of [
    [ann, 'ann', 0],
    [ben, 'ben', 1],
  ] as const) {
    person.change('b', ({ cells = [] }) => ({
      paragraphs: [{ runs: [{ text: name }] }],
      cells: cells.with(0, (cells[0] ?? []).with(at, name)),
      style: { [name]: 1 },
    }))
    person.edit((body) => ({ ...body, pages: [{ id: name }] }))
  }
  const undo = new Y.UndoManager(ann.shared.map, { trackedOrigins: new Set([ann]), captureTimeout: 0 })
  meet([ann, ben])
  expect(ann.body).toEqual(ben.body)
  const shape = ann.shape('b')
  expect([wordsOf(shape).split('|').sort(), shape.cells?.[0], shape.style]).toEqual([['ann', 'ben'], ['ann', 'ben'], { ann: 1, ben: 1 }])
  expect(ann.body.pages?.map(({ id }) => id).sort()).toEqual(['ann', 'ben'])
  ann.change('a', () => ({ label: 'Planned' }))
  ben.change('a', () => ({ label: 'The Plan' }))
  meet([ann, ben])
  undo.undo()
  meet([ann, ben])
  expect(ben.shape('a').label).toBe('The Plan')
})

test('three people write and go offline for a while, and no letter gets lost or stands there twice', async () => {
  const faults: string[] = []
  for (let seed = 1; seed <= 100; seed++) {
    const random = seededRandom(seed)
    const all = await people(3)
    const typed: string[] = []
    for (let step = 0; step < 40; step++) {
      const person = all[Math.floor(random() * 3)] as Person
      if (random() < 0.2) {
        meet(all.filter(() => random() < 0.7))
        continue
      }
      const word = `<${step}>`
      typed.push(word)
      person.change('a', ({ paragraphs = [] }) => {
        const at = Math.floor(random() * paragraphs.length)
        const { runs = [], ...look } = paragraphs[at] ?? {}
        const place = Math.floor(random() * runs.length)
        const { text = '', ...own } = runs[place] ?? {}
        const letter = Math.floor(random() * (text.length + 1))
        const fresh = { ...own, text: text.slice(0, letter) + word + text.slice(letter) }
        const line = { ...look, runs: runs.length ? runs.with(place, fresh) : [fresh] }
        return { paragraphs: random() < 0.1 ? [...paragraphs.with(at, line), { runs: [{ text: '' }] }] : paragraphs.with(at, line) }
      })
    }
    meet(all)
    meet(all)
    const [first, ...others] = all.map((person) => person.body)
    if (others.some((other) => !isDeepStrictEqual(other, first))) faults.push(`${seed}: apart`)
    const letters = wordsOf((all[0] as Person).shape('a')).replaceAll('|', '')
    const expected = `Spring fairMay${typed.join('')}`
    if ([...letters].sort().join('') !== [...expected].sort().join('')) faults.push(`${seed}: ${letters}`)
  }
  expect(faults).toEqual([])
})
