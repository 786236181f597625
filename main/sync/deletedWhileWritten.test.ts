// A sheet on a shared desk is deleted while somebody writes in it. Whether it comes back at once or stays its owner's alone: every cell is there.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { mergeUnlessClashing } from '../../shared/liveDocuments/mergeBodies.ts'
import type { SheetBody } from '../../shared/sheets/body.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { personalRoad, seeded, sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

const RUNS = Number(process.env.SYNC_RUNS ?? 10)
const FIRST_SEED = Number(process.env.SYNC_SEED ?? 1)
const STEPS = 160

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

const bodyOf = (cells: readonly string[]): SheetBody => ({
  version: 2,
  activeSheet: 0,
  sheets: [{ id: 's', name: 'Sheet 1', columns: ['A', 'B'], rows: cells.map((cell) => [cell, '']) }],
})
const cellsOf = (body: unknown) => ((body as SheetBody | undefined)?.sheets[0]?.rows ?? []).map(([cell]) => cell)

/** The service says of each row whether the person who asks has brought it. */
function asSeenBy(service: TestService, isOwn: boolean): TestService {
  const seen: TestService = Object.create(service)
  seen.put = (change) => {
    const { done, item } = service.put(change)
    return { done, item: { ...item, isOwn } }
  }
  seen.since = (cursor) => {
    const { items, now } = service.since(cursor)
    return { items: items.map((item) => ({ ...item, isOwn })), now }
  }
  return seen
}

/** As the editor of a sheet on a desk and its saver. */
class SheetWindow {
  readonly device: TestDevice
  readonly cells = ['Dress']
  #base: { body: unknown; bodyRev: number }
  #body: unknown

  constructor(device: TestDevice) {
    this.device = device
    this.#base = this.#stored()
    this.#body = this.#base.body
  }
  #stored() {
    const { body, bodyRev } = this.device.core.getDocument('costs') ?? { body: bodyOf([]), bodyRev: 0 }
    return { body, bodyRev }
  }
  hear(): void {
    if (this.#body !== this.#base.body) return
    this.#base = this.#stored()
    this.#body = this.#base.body
  }
  type(): void {
    const cell = `c${this.cells.length}`
    this.cells.push(cell)
    this.#body = bodyOf([...cellsOf(this.#body), cell] as string[])
  }
  save(): void {
    while (this.#body !== this.#base.body) {
      const answer = this.device.run((core) => core.updateDocumentBody('costs', this.#body, this.#base.bodyRev))
      if (!answer.ok && answer.reason !== 'stale') throw new Error('The sheet is gone.')
      const { bodyRev, body } = answer.ok ? answer.doc : answer.current
      if (!answer.ok) this.#body = mergeUnlessClashing(this.#base.body, this.#body, body) ?? this.#body
      this.#base = { bodyRev, body: answer.ok ? this.#body : body }
    }
  }
}

interface Case {
  writer: number
  deleter: number
  /** Else it was open elsewhere than on the desk, and stays deleted there. */
  comesBack: boolean
}
function run(seed: number, { writer, deleter, comesBack }: Case): { texts: string[]; wanted: string } {
  const random = seeded(seed)
  const [people, own] = [new TestService(), new TestService()]
  const [laptop, desktop, other] = devices as [TestDevice, TestDevice, TestDevice]
  for (const device of devices) {
    device.clear()
    device.core.setSelfAccountId(device === other ? 'tom' : 'ada')
  }
  const hasNews = new Set<TestDevice>()
  const roadsOf = (device: TestDevice) =>
    device === other ? [sharedRoad(asSeenBy(people, false))] : [sharedRoad(asSeenBy(people, true)), personalRoad(own)]
  function* wholePass(device: TestDevice): Generator<void> {
    let applied = 0
    for (const road of roadsOf(device))
      yield* syncPass(device, road, (one) => {
        applied += one.applied
      })
    // What was put together goes out before any window hears of it.
    if (!applied) return
    for (const road of roadsOf(device)) yield* syncPass(device, road)
    hasNews.add(device)
  }
  const passes = new Map<TestDevice, Generator<void>>()
  const step = (device: TestDevice) => {
    const pass = passes.get(device) ?? wholePass(device)
    passes.set(device, pass)
    if (pass.next().done) passes.delete(device)
  }
  const finish = (device: TestDevice) => {
    do step(device)
    while (passes.has(device))
  }
  laptop.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Wedding' })
    core.createDocument({ id: 'costs', docType: 'sheet', title: 'Costs', body: bodyOf(['Dress']) })
    core.createWidget({ id: 'shown', taskId: 'desk', kind: 'sheet', content: 'costs' })
  })
  // Both computers of its owner have it before anybody else does.
  for (const device of [laptop, desktop]) finish(device)
  laptop.run((core) => core.stampSharedDesk('desk'))
  for (const device of [laptop, desktop, other, laptop, desktop]) finish(device)

  const window = new SheetWindow(devices[writer] as TestDevice)
  const refresh = () => {
    if (!comesBack || !hasNews.delete(window.device)) return
    window.device.run((core) => core.restoreWidget('shown') && core.restoreDocument('costs'))
  }
  const deletedAt = 20 + Math.floor(random() * 30)
  for (let at = 0; at < STEPS; at++) {
    time += Math.floor(random() * (comesBack || at < deletedAt ? 300 : 6000))
    const dice = random()
    if (at === deletedAt) devices[deleter]?.run((core) => core.deleteWidget('shown'))
    else if (dice < 0.2) window.type()
    else if (dice < 0.35) window.save()
    else if (dice < 0.4) window.hear()
    else if (dice < 0.5) refresh()
    else step(devices[Math.floor(random() * 3)] as TestDevice)
  }
  for (let round = 0; round < 8; round++) {
    time += comesBack ? 300 : 60_000
    window.save()
    devices.forEach(finish)
    refresh()
    window.hear()
  }
  const isShown = ({ core }: TestDevice) => core.sqlValue("SELECT trashed_at IS NULL FROM widgets WHERE id = 'shown'").get()
  const having = comesBack ? devices : [laptop, desktop]
  const texts = having.map((device) => `${isShown(device)} ${cellsOf(device.core.getDocument('costs')?.body)}`)
  return { texts, wanted: `${Number(comesBack)} ${window.cells}` }
}

test.each<[string, Case]>([
  ['its owner writes, somebody else deletes', { writer: 0, deleter: 2, comesBack: true }],
  ['its owner writes, and deletes it on another computer', { writer: 0, deleter: 1, comesBack: true }],
  ['somebody else writes, its owner deletes', { writer: 2, deleter: 0, comesBack: true }],
  ['its owner writes on in Files', { writer: 0, deleter: 2, comesBack: false }],
])(
  `no cell is missing: %s (${RUNS} runs)`,
  (_, who) => {
    const faults: string[] = []
    for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
      const { texts, wanted } = run(seed, who)
      for (const text of new Set(texts)) if (text !== wanted) faults.push(`${seed}: ${text} instead of ${wanted}`)
    }
    expect(faults).toEqual([])
  },
  60_000 + RUNS * 2000,
)
