// Three computers of two people write in one note at once, with edits that run ahead of their rows: every word stands there.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { LiveEvent } from '../../bridge/families/crdt.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { personalRoad, sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

const RUNS = Number(process.env.SYNC_RUNS ?? 30)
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

function run(seed: number): { texts: unknown[]; words: string[]; log: string[] } {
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
    yield* syncPass(device, sharedRoad(people))
    if (device !== other) yield* syncPass(device, personalRoad(own))
  }
  const finish = (device: TestDevice) => {
    const pass = passes.get(device) ?? wholePass(device)
    passes.delete(device)
    while (!pass.next().done);
  }
  const tell = (device: TestDevice) => {
    const events = device.run((core) => core.collectLiveEdits([{ itemType: 'widget', id: 'note' }]))
    // Some get lost, some come again.
    for (const chance of [0.9, 0.1]) for (const to of devices) if (to !== device && random() < chance) flying.push({ to, events })
  }
  const begun = new Map<TestDevice, [part: string, whole: string]>()
  const finishWord = (device: TestDevice) => {
    const [part, whole] = begun.get(device) ?? ['', '']
    begun.delete(device)
    if (part) device.run((core) => core.updateWidget('note', { content: String(core.getWidget('note')?.content).replace(part, whole) }))
  }
  const seen = () => devices.map((device) => device.core.getWidget('note')?.content)
  laptop.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Club' })
    core.createWidget({ id: 'note', taskId: 'desk', kind: 'note', content: 'Statutes. Everybody may join.' })
    core.stampSharedDesk('desk')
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
      device.run((core) => core.updateWidget('note', { content: write(core.getWidget('note')?.content ?? '', part, random()) }))
      tell(device)
      log.push(`${device.name} writes ${JSON.stringify(seen())}`)
    } else if (dice < 0.27) {
      // Begun, and thought better of.
      device.run((core) => core.updateWidget('note', { content: `${core.getWidget('note')?.content} perhaps${step}` }))
      tell(device)
      time += 300
      device.run((core) => core.updateWidget('note', { content: String(core.getWidget('note')?.content).replace(` perhaps${step}`, '') }))
      tell(device)
      log.push(`${device.name} thinks better of it ${JSON.stringify(seen())}`)
    } else if (dice < 0.3) {
      device.run((core) => core.updateWidget('note', { x: Math.floor(random() * 900) }))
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

test(`what three write in one note at once stands there once: ${RUNS} runs`, () => {
  const faults: Record<string, number[]> = { apart: [], lost: [], twice: [], back: [] }
  for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
    const { texts, words, log } = run(seed)
    const text = String(texts[0])
    const times = (word: string) => text.split(word).length - 1
    if (new Set(texts).size > 1) faults.apart?.push(seed)
    if (words.some((word) => times(word) === 0)) faults.lost?.push(seed)
    if (words.some((word) => times(word) > 1)) faults.twice?.push(seed)
    if (text.includes('perhaps')) faults.back?.push(seed)
    if (process.env.SYNC_TELL) console.warn(`${log.join('\n')}\n${texts.join('\n--\n')}`)
  }
  expect(faults).toEqual({ apart: [], lost: [], twice: [], back: [] })
}, 300_000)
