// Three people add paragraphs to one document on a shared desk. Their windows store it between two letters, hear late of what came, put their
// own words beside it, and get killed: every paragraph stands there once.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { mergeUnlessClashing } from '../../shared/liveDocuments/mergeBodies.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { seeded, sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

const RUNS = Number(process.env.SYNC_RUNS ?? 12)
const FIRST_SEED = Number(process.env.SYNC_SEED ?? 1)
const STEPS = 150
const DISHES = ['lemonade for all', 'coffee and tea', 'bread and butter', 'plum cake', 'a big salad']

let time = 1_700_000_000_000
const devices: TestDevice[] = []
beforeAll(async () => {
  for (const name of ['ada', 'ben', 'cleo']) {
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

interface Body {
  type: string
  content: { type: string; content: { type: string; text: string }[] }[]
}
const bodyOf = (lines: readonly string[]): Body => ({
  type: 'doc',
  content: lines.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] })),
})
const linesOf = (body: unknown): string[] => (body as Body).content.map(({ content }) => content.map(({ text }) => text).join(''))

/** As the editor of a document and its saver. */
class EditorWindow {
  readonly device: TestDevice
  #base: { body: unknown; bodyRev: number }
  #body: unknown
  #whole = ''
  #part = ''

  constructor(device: TestDevice) {
    this.device = device
    this.#base = this.#stored()
    this.#body = this.#base.body
  }
  #stored() {
    const { body, bodyRev } = this.device.core.getDocument('menu') ?? { body: bodyOf([]), bodyRev: 0 }
    return { body, bodyRev }
  }
  hear(): void {
    if (this.#body !== this.#base.body) return
    this.#base = this.#stored()
    this.#body = this.#base.body
  }
  save(): void {
    while (this.#body !== this.#base.body) {
      const answer = this.device.run((core) => core.updateDocumentBody('menu', this.#body, this.#base.bodyRev))
      if (!answer.ok && answer.reason !== 'stale') throw new Error('The document is gone.')
      const { bodyRev, body } = answer.ok ? answer.doc : answer.current
      // Nobody writes in another's words here, so that nobody has to choose.
      if (!answer.ok) this.#body = mergeUnlessClashing(this.#base.body, this.#body, body) ?? body
      this.#base = { bodyRev, body: answer.ok ? this.#body : body }
    }
  }
  type(random: () => number, newLine: () => string): void {
    const lines = linesOf(this.#body)
    const at = this.#part ? lines.lastIndexOf(this.#part) : -1
    if (at < 0 || this.#part === this.#whole) {
      this.#whole = newLine()
      this.#part = this.#whole.slice(0, this.#whole.indexOf(':') + 1)
      this.#body = bodyOf(lines.toSpliced(random() < 0.7 ? lines.length : 1 + Math.floor(random() * 3), 0, this.#part))
      return
    }
    const isErased = random() < 0.15
    const length = this.#part.length + Math.floor(random() * 9) * (isErased ? -1 : 1) + 1
    this.#part = this.#whole.slice(0, Math.max(this.#whole.indexOf(':') + 1, length))
    this.#body = bodyOf(lines.with(at, this.#part))
  }
}

function run(seed: number): { texts: string[]; names: string[] } {
  const random = seeded(seed)
  const service = new TestService(true)
  const passes = new Map<TestDevice, Generator<void>>()
  const finish = (device: TestDevice) => {
    for (const _ of passes.get(device) ?? syncPass(device, sharedRoad(service)));
    passes.delete(device)
  }
  for (const device of devices) device.clear()
  devices[0]?.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Feast' })
    core.createDocument({ id: 'menu', docType: 'doc', title: 'Menu', body: bodyOf(['Soup']) })
    core.createWidget({ id: 'shown', taskId: 'desk', kind: 'doc', content: 'menu' })
    core.stampSharedDesk('desk')
  })
  for (const device of devices) finish(device)
  const windows = devices.map((device) => new EditorWindow(device))
  const names: string[] = []
  const newLine = () => {
    names.push(`p${names.length}:`)
    return `${names.at(-1)} ${DISHES[names.length % DISHES.length]}`
  }
  for (let step = 0; step < STEPS; step++) {
    time += Math.floor(random() * 500)
    const at = Math.floor(random() * windows.length)
    const window = windows[at] as EditorWindow
    const { device } = window
    const dice = random()
    if (dice < 0.4) window.type(random, newLine)
    else if (dice < 0.55) window.save()
    else if (dice < 0.62) window.hear()
    else if (dice < 0.64) {
      passes.delete(device)
      device.restart()
      windows[at] = new EditorWindow(device)
    } else {
      const pass = passes.get(device) ?? syncPass(device, sharedRoad(service))
      passes.set(device, pass)
      if (pass.next().done) passes.delete(device)
    }
  }
  for (const window of windows) window.save()
  for (let round = 0; round < 8; round++) devices.forEach(finish)
  return { texts: devices.map(({ core }) => linesOf(core.getDocument('menu')?.body).join('\n')), names }
}

test(
  `paragraphs that three add at once stand there once: ${RUNS} runs`,
  () => {
    const faults: string[] = []
    for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
      const { texts, names } = run(seed)
      const [text = ''] = texts
      if (new Set(texts).size > 1) faults.push(`${seed} ends apart`)
      for (const name of names) if (text.split(name).length > 2) faults.push(`${seed} has ${name} twice`)
    }
    expect(faults).toEqual([])
  },
  60_000 + RUNS * 2000,
)
