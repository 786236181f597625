// Three computers of two people write in one text at once, with edits that run ahead of their rows, get lost or come late, and with restarts
// in mid-sentence: every word stands there once.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { LiveEvent } from '../../bridge/families/crdt.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { orgRoad, personalRoad, type Road, seeded, sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

const RUNS = Number(process.env.SYNC_RUNS ?? 12)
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

function insert(text: string, word: string, place: number): string {
  if (place < 0.3) return `${word} ${text}`
  if (place < 0.8) return `${text} ${word}`
  return `${text}\n${word}`
}

type Core = TestDevice['core']
interface Place {
  type: 'widget' | 'document' | 'row' | 'node' | 'table'
  road: (service: TestService) => Road
  /** All three are one person's. */
  isOwn?: boolean
  make(core: Core, text: string): void
  stored(core: Core): string
  /** `began`: what the window showed when somebody began to write. */
  save(core: Core, content: string, began: string): void
  words(content: string): string
  withWords(content: string, text: string): string
}
const note = {
  type: 'widget' as const,
  make: (core: Core, content: string, kind = 'note') => void core.createWidget({ id: 'text', taskId: 'desk', kind, content }),
  stored: (core: Core) => String(core.getWidget('text')?.content),
  save: (core: Core, content: string, began: string) => void core.updateWidget('text', { content }, began),
  words: (content: string) => content,
  withWords: (_: string, text: string) => text,
}

let ideas = 0
const newIdea = (label: string) => ({ id: `idea${++ideas}`, label, children: [] as { id: string; label: string }[] })

interface Body {
  content: { content?: { text: string }[] }[]
}
const bodyOf = (text: string) => ({
  type: 'doc',
  content: text.split('\n').map((line) => ({ type: 'paragraph', ...(line && { content: [{ type: 'text', text: line }] }) })),
})
const wordsOfBody = (content: string) =>
  (JSON.parse(content) as Body).content.map((paragraph) => (paragraph.content ?? []).map(({ text }) => text).join('')).join('\n')

const document = {
  type: 'document' as const,
  road: sharedRoad,
  make(core: Core, body: object) {
    core.createDocument({ id: 'text', docType: 'doc', title: 'Statutes', body })
    core.createWidget({ id: 'shown', taskId: 'desk', kind: 'doc', content: 'text' })
    core.stampSharedDesk('desk')
  },
  stored: (core: Core) => JSON.stringify(core.getDocument('text')?.body ?? { content: [] }),
  save: (core: Core, content: string) => void core.updateDocument('text', { body: JSON.parse(content) }),
  words: wordsOfBody,
  withWords: (_: string, text: string) => JSON.stringify(bodyOf(text)),
}

/** Of what is written only the names go into it. */
const list = {
  words: (content: string) => (JSON.parse(content) as string[]).join(' '),
  withWords: (_: string, text: string) => JSON.stringify(text.match(/w\d+\./g) ?? []),
}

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
  'a note of one’s own': { ...note, road: personalRoad, isOwn: true },
  'a mind map on a shared desk': {
    ...note,
    road: sharedRoad,
    make(core, text) {
      note.make(core, JSON.stringify({ root: { ...newIdea('Club'), children: [newIdea(text)] } }), 'mindmap')
      core.stampSharedDesk('desk')
    },
    words: (content) => (JSON.parse(content).root as ReturnType<typeof newIdea>).children.map(({ label }) => label).join('\n'),
    withWords(content, text) {
      const { root } = JSON.parse(content)
      const children = text.split('\n').map((label, at) => (root.children[at] ? { ...root.children[at], label } : newIdea(label)))
      return JSON.stringify({ root: { ...root, children } })
    },
  },
  'a figure on a shared desk': {
    ...note,
    road: sharedRoad,
    make(core, text) {
      note.make(core, JSON.stringify({ cells: [{ label: text, value: 1 }] }), 'metrics')
      core.stampSharedDesk('desk')
    },
    words: (content) => JSON.parse(content).cells[0].label,
    withWords: (content, label) => JSON.stringify({ cells: [{ ...JSON.parse(content).cells[0], label }] }),
  },
  'a page on a shared desk': {
    ...note,
    road: sharedRoad,
    make(core, text) {
      note.make(core, JSON.stringify(bodyOf(text)), 'page')
      core.stampSharedDesk('desk')
    },
    words: wordsOfBody,
    withWords: (_, text) => JSON.stringify(bodyOf(text)),
  },
  'the notes of a task': {
    type: 'node',
    road: sharedRoad,
    // Most begin with none.
    make(core) {
      core.createNode({ id: 'text', parentId: 'desk', kind: 'task', title: 'Statutes' })
      core.createWidget({ id: 'shown', taskId: 'desk', kind: 'note' })
      core.stampSharedDesk('desk')
    },
    stored: (core) => String(core.getNode('text')?.description),
    save: (core, description, began) => void core.updateNode('text', { description }, began),
    words: (content) => content,
    withWords: (_, text) => text,
  },
  'a cell of a table': {
    type: 'row',
    road: sharedRoad,
    // Empty, beside one that is filled: an empty row would become one for each of them.
    make(core) {
      const columns = ['who', 'what'].map((id) => ({ id, type: 'text-long' as const, label: id, config: {} }))
      core.createTable({ id: 'table', taskId: 'desk', title: 'Fair', schema: { columns } })
      core.createRow({ id: 'text', tableId: 'table', cells: { who: 'Tom' } })
      core.createWidget({ id: 'shown', taskId: 'desk', kind: 'table', content: 'table' })
      core.stampSharedDesk('desk')
    },
    stored: (core) => String(core.getRow('table', 'text')?.cells.what ?? ''),
    save: (core, what) => void core.updateRow('text', { cells: { who: 'Tom', what } }),
    words: (content) => content,
    withWords: (_, text) => text,
  },
  'the columns of a table': {
    type: 'table',
    road: personalRoad,
    isOwn: true,
    make(core) {
      core.createTable({ id: 'text', taskId: 'desk', title: 'Fair' })
      core.createWidget({ id: 'shown', taskId: 'desk', kind: 'table', content: 'text' })
    },
    stored: (core) => JSON.stringify(core.getTable('text')?.schema.columns.map(({ id }) => id) ?? []),
    save(core, names) {
      const columns = (JSON.parse(names) as string[]).map((id) => ({ id, type: 'text-short' as const, label: id, config: {} }))
      core.updateTable('text', { schema: { columns } })
    },
    ...list,
  },
  'the files in a cell': {
    type: 'row',
    road: sharedRoad,
    make(core) {
      const columns = [{ id: 'files', type: 'attachment' as const, label: 'Files', config: {} }]
      core.createTable({ id: 'table', taskId: 'desk', title: 'Fair', schema: { columns } })
      core.createRow({ id: 'text', tableId: 'table', cells: { who: 'Tom' } })
      core.createWidget({ id: 'shown', taskId: 'desk', kind: 'table', content: 'table' })
      core.stampSharedDesk('desk')
    },
    stored: (core) => JSON.stringify(core.getRow('table', 'text')?.cells.files ?? []),
    save: (core, files) => void core.updateRow('text', { cells: { who: 'Tom', files: JSON.parse(files) } }),
    ...list,
  },
  'a document': {
    ...document,
    make: (core, text) => document.make(core, bodyOf(text)),
  },
  'a new document': {
    ...document,
    make: (core) => document.make(core, bodyOf('')),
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
    device.core.setSelfAccountId(device === other && !place.isOwn ? 'tom' : 'ada')
  }
  function* wholePass(device: TestDevice): Generator<void> {
    yield* syncPass(device, place.road(people))
    if (device !== other && !place.isOwn) yield* syncPass(device, personalRoad(own))
  }
  const finish = (device: TestDevice) => {
    const pass = passes.get(device) ?? wholePass(device)
    passes.delete(device)
    while (!pass.next().done);
  }
  const tell = (device: TestDevice) => {
    const events = device.run((core) => core.collectLiveEdits([{ itemType: place.type, id: 'text' }]))
    // Some get lost, some come again.
    for (const chance of [0.8, 0.1]) for (const to of devices) if (to !== device && random() < chance) flying.push({ to, events })
  }
  /** What the windows show: they hear of a change a little later. */
  const shown = new Map<TestDevice, string>()
  const write = (device: TestDevice, change: (text: string) => string) =>
    device.run((core) => {
      const isLate = (place.type === 'widget' || place.type === 'node') && random() < 0.3
      const began = (isLate && shown.get(device)) || place.stored(core)
      place.save(core, place.withWords(began, change(place.words(began))), began)
      shown.set(device, place.stored(core))
    })
  const begun = new Map<TestDevice, [part: string, whole: string]>()
  const finishWord = (device: TestDevice) => {
    const [part, whole] = begun.get(device) ?? ['', '']
    begun.delete(device)
    if (part) write(device, (text) => text.replace(part, whole))
  }
  const seen = () => devices.map(({ core }) => place.words(place.stored(core)))
  const tellOf = (device: TestDevice, what: string) =>
    void (process.env.SYNC_TELL && log.push(`${device.name} ${what} ${JSON.stringify(seen())}`))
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
      const at = random()
      write(device, (text) => insert(text, part, at))
      tell(device)
      tellOf(device, 'writes')
    } else if (dice < 0.27) {
      // Begun, and thought better of.
      write(device, (text) => `${text} perhaps${step}`)
      tell(device)
      time += 300
      write(device, (text) => text.replace(new RegExp(`\\s*perhaps${step}`), ''))
      tell(device)
      tellOf(device, 'thinks better of it')
    } else if (dice < 0.3) {
      // The line breaks, perhaps for long, or the program ends.
      passes.delete(device)
      if (random() < 0.2) time += 600_000
      if (dice < 0.285) {
        for (let at = flying.length - 1; at >= 0; at--) if (flying[at]?.to === device) flying.splice(at, 1)
        shown.delete(device)
        device.restart()
      }
      tellOf(device, 'stops')
    } else if (dice < 0.33) {
      device.run((core) => core.updateWidget(core.getWidget('shown') ? 'shown' : 'text', { x: Math.floor(random() * 900) }))
    } else if (dice < 0.6 && flying.length) {
      const [next] = flying.splice(random() < 0.8 ? 0 : Math.floor(random() * flying.length), 1)
      next?.to.run((core) => core.receiveLiveEdits(next.events))
      if (next) tellOf(next.to, 'hears')
    } else {
      const pass = passes.get(device) ?? wholePass(device)
      passes.set(device, pass)
      if (pass.next().done) passes.delete(device)
      tellOf(device, 'passes')
    }
  }
  for (const device of devices) finishWord(device)
  for (const { to, events } of flying) to.run((core) => core.receiveLiveEdits(events))
  for (let round = 0; round < 12; round++)
    for (const device of devices) {
      finish(device)
      tellOf(device, 'ends a pass')
    }
  return { texts: seen(), words, log }
}

test.each(Object.entries(PLACES))(
  `what three write at once in %s stands there once: ${RUNS} runs`,
  (_, place) => {
    const faults: string[] = []
    for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
      const { texts, words, log } = run(seed, place)
      const text = String(texts[0])
      const times = (word: string) => text.split(word).length - 1
      if (new Set(texts).size > 1) faults.push(`${seed} ends apart`)
      if (words.some((word) => times(word) === 0)) faults.push(`${seed} loses words`)
      if (words.some((word) => times(word) > 1)) faults.push(`${seed} has some twice`)
      if (text.includes('perhaps')) faults.push(`${seed} has what was taken back`)
      if (process.env.SYNC_TELL) console.warn(`${log.join('\n')}\n${texts.join('\n--\n')}`)
    }
    expect(faults.join(', ')).toBe('')
  },
  60_000 + RUNS * 2_000,
)
