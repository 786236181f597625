// Three people write in one document over a bad line: every tenth frame gets lost, others come late, and sockets break off.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import type { Fields } from '../../../shared/liveDocuments/sharedBody.ts'
import { LiveBody, seedLiveBody } from './liveBody.ts'
import { LiveConnection, type LiveFrame } from './liveConnection.ts'

const RUNS = Number(process.env.LIVE_RUNS) || 60
const STEPS = 60
const LOST = 0.1
const LONGEST_DELAY = 400
const START = JSON.stringify({ slides: [{ id: 's', elements: [{ id: 'a', x: 0 }] }] })

/** Same numbers for the same seed. */
function seeded(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

/** The service's room and the lines to it. */
class Room {
  readonly members: Member[] = []
  readonly kept: string[] = []
  random: () => number
  isBad = true

  constructor(random: () => number) {
    this.random = random
  }
  receive(from: Member, { type, payload }: LiveFrame): void {
    if (type === 'yjsJoin') from.hear({ type: 'yjsSync', payload: { docId: 'd', updates: [...this.kept] } })
    if (type === 'yjsUpdate' && payload.update) {
      this.kept.push(payload.update)
      from.hear({ type: 'yjsKept', payload: { docId: 'd', number: payload.number } })
    }
    if (type !== 'yjsUpdate' && type !== 'yjsAwareness') return
    for (const member of this.members) if (member !== from) member.hear({ type, payload })
  }
}

class Member {
  readonly doc = new Y.Doc()
  readonly body = new LiveBody('slides', this.doc, {})
  readonly connection: LiveConnection
  readonly #room: Room
  isUp = true
  /** One socket keeps the order of its frames. */
  #line = { out: 0, in: 0 }
  #socket = 0

  constructor(room: Room, seed: Uint8Array) {
    this.#room = room
    room.members.push(this)
    this.connection = new LiveConnection({
      docId: 'd',
      doc: this.doc,
      send: (frame) => this.#carry('out', () => room.receive(this, frame)),
      onFirstSync: () => {
        if (this.body.isEmpty) Y.applyUpdate(this.doc, seed)
      },
    })
  }
  hear(frame: unknown): void {
    this.#carry('in', () => this.connection.handleFrame(frame))
  }
  #carry(way: 'out' | 'in', arrive: () => void): void {
    const { isBad, random } = this.#room
    if (!this.isUp || (isBad && random() < LOST)) return
    const socket = this.#socket
    this.#line[way] = Math.max(this.#line[way], Date.now() + (isBad ? random() * LONGEST_DELAY : 1))
    setTimeout(() => socket === this.#socket && arrive(), this.#line[way] - Date.now())
  }
  drop(): void {
    this.isUp = false
    this.#socket++
  }
  comeBack(): void {
    this.isUp = true
    this.connection.rejoin()
  }
}

interface Element {
  id: string
  x: number
}
const elementsOf = (body: Fields) => (body.slides as { id: string; elements: Element[] }[])[0]?.elements ?? []
const withElements = (body: Fields, elements: Element[]): Fields => ({ ...body, slides: [{ id: 's', elements }] })

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('all end with the same document: nothing is lost, and nothing stands there twice', async () => {
  vi.useRealTimers()
  const seed = await seedLiveBody('slides', START)
  vi.useFakeTimers()
  const faults: string[] = []
  for (let run = 1; run <= RUNS; run++) {
    const random = seeded(run)
    const room = new Room(random)
    const members = [0, 1, 2].map(() => new Member(room, seed))
    const added = new Set<string>()
    const typed: string[] = []
    await vi.advanceTimersByTimeAsync(20_000)
    for (let step = 0; step < STEPS; step++) {
      const member = members[Math.floor(random() * 3)] as Member
      const dice = random()
      if (dice < 0.35) {
        const id = `n${step}`
        added.add(id)
        member.body.change((body) => withElements(body, elementsOf(body).toSpliced(Math.floor(random() * 3), 0, { id, x: step })))
      } else if (dice < 0.5) member.body.change((body) => withElements(body, elementsOf(body).toReversed()))
      else if (dice < 0.9) {
        const text = member.doc.getText('letters')
        typed.push(`<${step}>`)
        text.insert(Math.floor(random() * (text.length + 1)), `<${step}>`)
      } else if (member.isUp) member.drop()
      else member.comeBack()
      await vi.advanceTimersByTimeAsync(random() * 500)
    }
    room.isBad = false
    for (const member of members) if (!member.isUp) member.comeBack()
    await vi.advanceTimersByTimeAsync(30_000)
    const [first, ...others] = members.map(({ doc, body }) => JSON.stringify([body.body, doc.getText('letters').toString()]))
    const ids = elementsOf((members[0] as Member).body.body).map(({ id }) => id)
    const letters = (members[0] as Member).doc.getText('letters')
    if (others.some((other) => other !== first)) faults.push(`${run}: apart`)
    if (new Set(ids).size < ids.length) faults.push(`${run}: twice`)
    if (![...added, 'a'].every((id) => ids.includes(id))) faults.push(`${run}: lost elements`)
    if (letters.length !== typed.join('').length) faults.push(`${run}: lost letters`)
    if (members.some(({ connection }) => connection.unkept)) faults.push(`${run}: unsent`)
    for (const { connection } of members) connection.end()
  }
  expect(faults).toEqual([])
}, 120_000)
