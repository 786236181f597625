// Three computers of two people write in one text at once, with edits that run ahead of their rows: every word stands there once.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { LiveEvent } from '../../bridge/families/crdt.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { orgRoad, personalRoad, type Road, sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

const RUNS = Number(process.env.SYNC_RUNS ?? 20)
const FIRST_SEED = Number(process.env.SYNC_SEED ?? 1)

let time = 1_700_000_000_000
const devices: TestDevice[] = []
beforeAll(async () => {
  for (const name of ['laptop', 'desktop', 'other']) {
    const device = await TestDevice.open(name, () => time)
    device.core.setPlatform(createStandInPlatform())
    devices.push(device)
  }
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterAll(() => {
  for (const device of devices) device.end()
  vi.restoreAllMocks()
})

function seeded(seed: number): () => number {
  let state = seed * 7919
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return (state >>> 8) / 2 ** 23
  }
}

function write(text: string, word: string, place: number): string {
  if (place < 0.3) return `${word} ${text}`
  if (place < 0.8) return `${text} ${word}`
  return `${text}\n${word}`
}

type Core = TestDevice['core']
interface Place {
  type: 'widget' | 'document'
  road: (service: TestService) => Road
  make(core: Core, text: string): void
  read(core: Core): string
  write(core: Core, text: string): void
}
const note = {
  type: 'widget' as const,
  make(core: Core, content: string) {
    core.createWidget({ id: 'text', taskId: 'desk', kind: 'note', content })
  },
  read: (core: Core) => String(core.getWidget('text')?.content),
  write: (core: Core, content: string) => void core.updateWidget('text', { content }),
}
interface Body {
  content: { content: { text: string }[] }[]
}
const bodyOf = (text: string) => ({
  type: 'doc',
  content: text.split('\n').map((line) => ({ type: 'paragraph', content: line ? [{ type: 'text', text: line }] : [] })),
})
const PLACES: Readonly<Record<string, Place>> = {
  'a note on a shared desk': {
    ...note,
    road: sharedRoad,
    make(core, text) {
      note.make(core, text)
      core.stampSharedDesk('desk')
    },
  },
  'a note of an organisation': {
    ...note,
    road: (service) => orgRoad(service, 'team'),
    make(core, text) {
      core.moveNodeToOrg('desk', 'team', null)
      note.make(core, text)
    },
  },
  'a document': {
    type: 'document',
    road: sharedRoad,
    make(core, text) {
      core.createDocument({ id: 'text', docType: 'doc', title: 'Statutes', body: bodyOf(text) })
      core.createWidget({ id: 'shown', taskId: 'desk', kind: 'doc', content: 'text' })
      core.stampSharedDesk('desk')
    },
    read: (core) =>
      ((core.getDocument('text')?.body ?? { content: [] }) as unknown as Body).content
        .map(({ content }) => content.map(({ text }) => text).join(''))
        .join('\n'),
    write: (core, text) => void core.updateDocument('text', { body: bodyOf(text) }),
  },
}

function run(seed: number, place: Place): { texts: unknown[]; words: string[]; log: string[] } {
  const random = seeded(seed)
  const pick = <Entry>(list: readonly Entry[]) => list[Math.floor(random() * list.length)] as Entry
  const [people, own] = [new TestService(true), new TestService()]
  const words: string[] = []
  const log: string[] = []
  const flying: { to: TestDevice; events: LiveEvent[] }[] = []
  const passes = new Map<TestDevice, Generator<void>>()
  const [laptop, desktop, other] = devices as [TestDevice, TestDevice, TestDevice]
  for (const device of devices) {
    device.clear()
    device.core.setSelfAccountId(device === other ? 'tom' : 'ada')
  }
  function* wholePass(device: TestDevice): Generator<void> {
    yield* syncPass(device, place.road(people))
    if (device !== other) yield* syncPass(device, personalRoad(own))
  }
  const finish = (device: TestDevice) => {
    const pass = passes.get(device) ?? wholePass(device)
    passes.delete(device)
    while (!pass.next().done);
  }
  const tell = (device: TestDevice) => {
    const events = device.run((core) => core.collectLiveEdits([{ itemType: place.type, id: 'text' }]))
    // Some get lost, some come again.
    for (const chance of [0.9, 0.1]) for (const to of devices) if (to !== device && random() < chance) flying.push({ to, events })
  }
  const begun = new Map<TestDevice, [part: string, whole: string]>()
  const finishWord = (device: TestDevice) => {
    const [part, whole] = begun.get(device) ?? ['', '']
    begun.delete(device)
    if (part) device.run((core) => place.write(core, place.read(core).replace(part, whole)))
  }
  const seen = () => devices.map(({ core }) => place.read(core))
  laptop.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Club' })
    place.make(core, 'Statutes. Everybody may join.')
  })
  for (const device of [laptop, desktop, other, laptop, desktop]) finish(device)
  for (let step = 0; step < 60; step++) {
    time += Math.floor(random() * 900)
    const device = pick(devices)
    const dice = random()
    if (dice < 0.25) {
      finishWord(device)
      const word = `w${words.length}. a${words.length} b${words.length} c${words.length}end`
      words.push(`w${words.length}.`)
      // Others see half a sentence.
      const part = random() < 0.5 ? word.slice(0, -Math.floor(random() * 8) - 1) : word
      if (part !== word) begun.set(device, [part, word])
      device.run((core) => place.write(core, write(place.read(core), part, random())))
      tell(device)
      log.push(`${device.name} writes ${JSON.stringify(seen())}`)
    } else if (dice < 0.27) {
      // Begun, and thought better of.
      device.run((core) => place.write(core, `${place.read(core)} perhaps${step}`))
      tell(device)
      time += 300
      device.run((core) => place.write(core, place.read(core).replace(` perhaps${step}`, '')))
      tell(device)
      log.push(`${device.name} thinks better of it ${JSON.stringify(seen())}`)
    } else if (dice < 0.3) {
      device.run((core) => core.updateWidget(core.getWidget('shown') ? 'shown' : 'text', { x: Math.floor(random() * 900) }))
    } else if (dice < 0.6 && flying.length) {
      const [next] = flying.splice(random() < 0.8 ? 0 : Math.floor(random() * flying.length), 1)
      next?.to.run((core) => core.receiveLiveEdits(next.events))
      log.push(`${next?.to.name} hears ${JSON.stringify(seen())}`)
    } else {
      const pass = passes.get(device) ?? wholePass(device)
      passes.set(device, pass)
      const before = JSON.stringify(seen())
      if (pass.next().done) passes.delete(device)
      if (JSON.stringify(seen()) !== before) log.push(`${device.name} passes ${JSON.stringify(seen())}`)
    }
  }
  for (const device of devices) finishWord(device)
  for (const { to, events } of flying) to.run((core) => core.receiveLiveEdits(events))
  for (let round = 0; round < 12; round++) for (const device of devices) finish(device)
  return { texts: seen(), words, log }
}

test.each(Object.entries(PLACES))(
  `what three write at once in %s stands there once: ${RUNS} runs`,
  (_, place) => {
    const faults: Record<string, number[]> = { apart: [], lost: [], twice: [], back: [] }
    for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
      const { texts, words, log } = run(seed, place)
      const text = String(texts[0])
      const times = (word: string) => text.split(word).length - 1
      if (new Set(texts).size > 1) faults.apart?.push(seed)
      if (words.some((word) => times(word) === 0)) faults.lost?.push(seed)
      if (words.some((word) => times(word) > 1)) faults.twice?.push(seed)
      if (text.includes('perhaps')) faults.back?.push(seed)
      if (process.env.SYNC_TELL) console.warn(`${log.join('\n')}\n${texts.join('\n--\n')}`)
    }
    expect(faults).toEqual({ apart: [], lost: [], twice: [], back: [] })
  },
  300_000,
)
