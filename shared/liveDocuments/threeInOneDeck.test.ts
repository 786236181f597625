// Three people write in the same words of one slide, also where there were none yet, and now and then one deletes the shape that the others
// write in. What each does reaches the others late: every word stands there once.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { seededRandom } from '../draw/seededRandom.ts'
import { type Fields, SharedBody } from './sharedBody.ts'

const RUNS = Number(process.env.LIVE_RUNS) || 80
const STEPS = 40

interface Shape {
  id: string
  paragraphs?: { runs: { text: string; fontSize?: number }[] }[]
}
const START = {
  slides: [{ id: 's', elements: [{ id: 'title', paragraphs: [{ runs: [{ text: 'Fair', fontSize: 40 }] }] }, { id: 'shape' }] }],
}
const shapesOf = (body: Fields) => (body as unknown as { slides: { elements: Shape[] }[] }).slides[0]?.elements ?? []
const wordsOf = ({ paragraphs = [] }: Shape) =>
  paragraphs.flatMap(({ runs }) => runs.flatMap(({ text }) => text.split(' ').filter(Boolean)))

class Person {
  readonly doc = new Y.Doc()
  readonly body = new SharedBody(this.doc)
  readonly late: Uint8Array[] = []

  constructor(id: number, start: Uint8Array) {
    this.doc.clientID = id
    this.body.onChange(() => undefined)
    Y.applyUpdate(this.doc, start)
  }
  hear(count = Number.POSITIVE_INFINITY): void {
    for (const update of this.late.splice(0, count)) Y.applyUpdate(this.doc, update, 'others')
  }
  change(next: (shapes: Shape[]) => Shape[]): void {
    this.body.change((body) => ({ slides: [{ id: 's', elements: next(shapesOf(body)) }] }), this)
  }
}

test(`${RUNS} drawn cases: nothing is lost, doubled or different for somebody`, () => {
  const first = new Y.Doc()
  first.clientID = 1
  new SharedBody(first).change(() => START, null)
  const faults: string[] = []
  for (let run = 1; run <= RUNS; run++) {
    const random = seededRandom(run)
    const upTo = (count: number) => Math.floor(random() * count)
    const people = [2, 3, 4].map((id) => new Person(id, Y.encodeStateAsUpdate(first)))
    for (const one of people)
      one.doc.on('update', (update: Uint8Array, origin: unknown) => {
        if (origin !== 'others') for (const other of people) if (other !== one) other.late.push(update)
      })
    const written = new Map<string, string>()
    const deleted = new Set<string>()
    for (let step = 0; step < STEPS; step++) {
      const one = people[upTo(3)] as Person
      const shapes = shapesOf(one.body.value)
      const shape = shapes[upTo(shapes.length)] as Shape
      const dice = random()
      if (dice < 0.45) one.hear(1 + upTo(4))
      else if (dice < 0.5 && run % 2 && shape.id === 'shape') {
        // Only what stands there for whoever deletes it.
        for (const word of wordsOf(shape)) deleted.add(word)
        one.change((all) => all.filter(({ id }) => id !== shape.id))
      } else {
        const lines = shape.paragraphs ?? [{ runs: [{ text: '', fontSize: 20 }] }]
        const at = upTo(lines.length)
        const [{ text, ...look } = { text: '' }] = lines[at]?.runs ?? []
        const gaps = [0, text.length, ...Array.from(text.matchAll(/ /g), ({ index }) => index)]
        const gap = gaps[upTo(gaps.length)]
        const word = `w${step}`
        written.set(word, shape.id)
        const paragraphs = lines.with(at, { ...lines[at], runs: [{ text: `${text.slice(0, gap)} ${word} ${text.slice(gap)}`, ...look }] })
        one.change((all) => all.map((each) => (each === shape ? { ...each, paragraphs } : each)))
      }
    }
    for (let round = 0; round < 4; round++) for (const one of people) one.hear()
    const bodies = people.map(({ body }) => body.value)
    if (bodies.some((body) => JSON.stringify(shapesOf(body)) !== JSON.stringify(shapesOf(bodies[0] ?? {})))) faults.push(`${run} differs`)
    const shown = shapesOf(bodies[0] ?? {}).flatMap((shape) => wordsOf(shape).map((word) => `${shape.id} ${word}`))
    for (const [word, id] of written) {
      const count = shown.filter((one) => one === `${id} ${word}`).length
      if (count !== 1 && !(count === 0 && deleted.has(word))) faults.push(`${run} ${word} ${count} times`)
    }
  }
  expect(faults).toEqual([])
})
