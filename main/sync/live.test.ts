// What runs ahead of the rows, what has no rows, and whose the workspace is.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ChangeLogEntry, LiveEvent } from '../../bridge/families/crdt.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { personalRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

let time = 1_700_000_000_000
let laptop: TestDevice
let desktop: TestDevice
let service: TestService
beforeAll(async () => {
  laptop = await TestDevice.open('laptop', () => time)
  desktop = await TestDevice.open('desktop', () => time)
  for (const device of [laptop, desktop]) device.core.setPlatform(createStandInPlatform())
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
beforeEach(() => {
  service = new TestService()
  for (const device of [laptop, desktop]) {
    device.clear()
    device.core.setSelfAccountId('ada')
  }
})
afterAll(() => {
  laptop.end()
  desktop.end()
  vi.restoreAllMocks()
})

function sync(...devices: TestDevice[]): void {
  for (const device of devices) {
    time += 1000
    for (const _ of syncPass(device, personalRoad(service)));
  }
}
/** A desk with two stickies, known to both. */
function makeDesk(): void {
  laptop.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Desk' })
    for (const id of ['a', 'b']) core.createWidget({ id, taskId: 'desk', kind: 'sticky', content: 'first' })
  })
  sync(laptop, desktop)
  time += 60_000
}
const contents = (device: TestDevice) => {
  const widget = device.core.getWidget('a')
  const file = device.core.getWidgetFile(String(widget?.syncGroupId).replace(/^wf:/, ''))
  return [widget?.content, file?.content, device.core.readRow('widget', 'a')?.needs_sync]
}

test('a word shows on the other device before its row comes, in the widget and in its file, and is not sent back', () => {
  makeDesk()
  laptop.run((core) => core.updateWidget('a', { content: 'roses' }))
  const events = laptop.run((core) => core.collectLiveEdits([{ itemType: 'widget', id: 'a' }]))
  expect(events).toMatchObject([{ partitionKey: 'w:acct:ada', objectId: 'a' }])
  expect(laptop.run((core) => core.collectLiveEdits([{ itemType: 'widget', id: 'a' }]))).toEqual([])
  const shown = desktop.run((core) => core.receiveLiveEdits(events))
  expect(shown.widgets).toMatchObject([{ id: 'a', content: 'roses' }])
  expect(contents(desktop)).toEqual(['roses', 'roses', 0])
  // An older edit that comes late changes nothing.
  const late = (event: LiveEvent) => ({ ...event, edits: event.edits.map((edit) => ({ ...(edit as object), value: 'lilies', at: 5 })) })
  desktop.run((core) => core.receiveLiveEdits(events.map(late)))
  expect(contents(desktop)).toEqual(['roses', 'roses', 0])
  sync(laptop, desktop)
  expect([contents(laptop), contents(desktop)]).toEqual([
    ['roses', 'roses', 0],
    ['roses', 'roses', 0],
  ])
})

test('words that no row brings give way after a while to what the service has, and their row may still bring them', () => {
  makeDesk()
  laptop.run((core) => core.updateWidget('a', { content: 'roses' }))
  const events = laptop.run((core) => core.collectLiveEdits([{ itemType: 'widget', id: 'a' }]))
  desktop.run((core) => core.receiveLiveEdits(events))
  const wait = (milliseconds: number) => {
    time += milliseconds
    desktop.run((core) => core.letGoOfUnbroughtWords('personal'))
    return contents(desktop)
  }
  expect([wait(60_000), wait(600_000)]).toEqual([
    ['roses', 'roses', 0],
    ['first', 'first', 0],
  ])
  sync(laptop, desktop)
  expect(contents(desktop)).toEqual(['roses', 'roses', 0])
})

test('words that a row has brought stay where somebody writes on who still sees another’s words in their place', () => {
  makeDesk()
  laptop.run((core) => core.updateWidget('a', { content: 'first lilies' }))
  const events = laptop.run((core) => core.collectLiveEdits([{ itemType: 'widget', id: 'a' }]))
  const ofPhone = JSON.parse(
    JSON.stringify(events)
      .replaceAll('lilies', 'roses')
      .replaceAll(/"words \w+"/g, '"words phone"'),
  )
  desktop.run((core) => core.receiveLiveEdits(ofPhone))
  sync(laptop, desktop)
  expect(desktop.core.getWidget('a')?.content).toBe('first roses')
  desktop.run((core) => core.updateWidget('a', { content: 'first roses today' }))
  const later = desktop.run((core) => core.collectLiveEdits([{ itemType: 'widget', id: 'a' }]))
  laptop.run((core) => core.receiveLiveEdits(later))
  expect(laptop.core.getWidget('a')?.content).toBe('first lilies')
  sync(desktop, laptop)
  expect(laptop.core.getWidget('a')?.content).toBe('first lilies today')
})

test('words that were taken back go from where they showed, also when nobody heard of it and others wrote on', () => {
  makeDesk()
  const write = (device: TestDevice, content: string) => {
    time += 1000
    device.run((core) => core.updateWidget('a', { content }))
  }
  write(laptop, 'first draft')
  const events = laptop.run((core) => core.collectLiveEdits([{ itemType: 'widget', id: 'a' }]))
  desktop.run((core) => core.receiveLiveEdits(events))
  write(laptop, 'first')
  write(desktop, 'first draft today')
  sync(desktop, laptop, desktop, laptop, desktop)
  expect([laptop, desktop].map((device) => device.core.getWidget('a')?.content)).toEqual(['first today', 'first today'])
})

test.each([
  ['of another account', 'w:acct:eve', 'a'],
  ['of a shared desk that this one is not', 'w:desk:other', 'a'],
  ['of an organisation', 'w:org:crew', 'a'],
  ['that is no row here', 'w:acct:ada', 'nothing'],
])('an edit %s reaches no row', (_, partitionKey, id) => {
  makeDesk()
  const edits = [{ itemType: 'widget', id, column: 'content', value: 'mine now', at: time + 9_000_000 }]
  expect(desktop.run((core) => core.receiveLiveEdits([{ partitionKey, edits }]))).toEqual({ types: [], widgets: [] })
  expect(desktop.core.getWidget('a')?.content).toBe('first')
})

const wires = (device: TestDevice) => device.core.listLinksByTask('desk').map(({ id, type, enabled }) => [id, type, enabled])
const pass = (events: readonly ChangeLogEntry[], to: TestDevice) => to.run((core) => core.receiveWires(structuredClone(events)))

test('a wire is the same on both devices, whatever order its changes arrive in', () => {
  makeDesk()
  laptop.run((core) => core.createLink('a', 'b', 'desk', 'context', 'wire'))
  time += 10
  laptop.run((core) => core.updateLink('wire', { type: 'mirror', enabled: false }))
  const events = laptop.run((core) => core.unsentWires())
  expect(pass([...events].reverse(), desktop)).toEqual(['desk'])
  expect(wires(desktop)).toEqual([['wire', 'mirror', false]])
  expect(desktop.run((core) => core.unsentWires())).toEqual([])
  time += 10
  desktop.run((core) => core.deleteLink('wire'))
  const removal = desktop.run((core) => core.unsentWires())
  pass(removal, laptop)
  // What was sent before the removal comes once more.
  pass(events, laptop)
  expect([wires(laptop), wires(desktop)]).toEqual([[], []])
})

test('two people draw the same wire at once: one stays, the same on both', () => {
  makeDesk()
  laptop.run((core) => core.createLink('a', 'b', 'desk', 'context', 'one'))
  desktop.run((core) => core.createLink('a', 'b', 'desk', 'context', 'two'))
  const [fromLaptop, fromDesktop] = [laptop, desktop].map((device) => device.run((core) => core.unsentWires()))
  pass(fromDesktop ?? [], laptop)
  pass(fromLaptop ?? [], desktop)
  expect([wires(laptop), wires(desktop)]).toEqual([[['one', 'context', true]], [['one', 'context', true]]])
})

test('a wire waits for its widgets', () => {
  laptop.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Desk' })
    for (const id of ['a', 'b']) core.createWidget({ id, taskId: 'desk', kind: 'sticky', content: 'first' })
    core.createLink('a', 'b', 'desk', 'context', 'wire')
  })
  pass(
    laptop.run((core) => core.unsentWires()),
    desktop,
  )
  expect(wires(desktop)).toEqual([])
  sync(laptop, desktop)
  expect(desktop.run((core) => core.settleWaitingWires())).toEqual(['desk'])
  expect(wires(desktop)).toEqual([['wire', 'context', true]])
})

test('the workspace of one account goes to another only when it is given to them, and then whole', () => {
  laptop.run((core) => core.giveWorkspaceTo('ada', 'ada@example.org'))
  makeDesk()
  expect(laptop.run((core) => core.beginPass('ada'))).toEqual({ otherOwner: null, refused: 0 })
  expect(laptop.run((core) => core.beginPass('bob')).otherOwner).toBe('ada@example.org')
  expect(laptop.run((core) => core.pendingPersonal()).upserts).toEqual([])
  laptop.run((core) => core.giveWorkspaceTo('bob', 'bob@example.org'))
  const { upserts } = laptop.run((core) => core.pendingPersonal())
  expect(upserts.map(({ id, baseRev }) => [id, baseRev])).toEqual(
    expect.arrayContaining([
      ['desk', 0],
      ['a', 0],
      ['b', 0],
    ]),
  )
  expect(laptop.core.readCursor('personal')).toBe(0)
})

test('after a time alone what others changed meanwhile holds', () => {
  makeDesk()
  desktop.run((core) => core.updateNode('desk', { title: 'Theirs' }))
  sync(desktop)
  laptop.run((core) => core.updateNode('desk', { title: 'Mine, and later' }))
  laptop.run((core) => core.yieldToOthers())
  sync(laptop, desktop, laptop)
  expect([laptop, desktop].map((device) => device.core.getNode('desk')?.title)).toEqual(['Theirs', 'Theirs'])
})

test('after a time alone what was written here reaches those who had written it before', () => {
  makeDesk()
  laptop.run((core) => core.createDocument({ id: 'letter', docType: 'doc', title: 'Letter', body: '{}' }))
  sync(laptop, desktop)
  const write = (device: TestDevice, words: string) =>
    device.run((core) => {
      time += 1000
      core.updateNode('desk', { title: words })
      core.updateWidget('a', { content: words })
      core.updateDocument('letter', { body: JSON.stringify({ text: words }) })
    })
  write(desktop, 'beans')
  sync(desktop, laptop)
  write(laptop, 'beans, leeks')
  laptop.run((core) => core.yieldToOthers())
  sync(laptop, desktop, laptop)
  const seen = ({ core }: TestDevice) => [core.getNode('desk')?.title, core.getWidget('a')?.content, core.getDocument('letter')?.body]
  expect([laptop, desktop].map(seen)).toEqual(Array(2).fill(['beans, leeks', 'beans, leeks', '{"text":"beans, leeks"}']))
})

test('what was written and taken away again takes nothing from what somebody else wrote meanwhile', () => {
  makeDesk()
  laptop.run((core) => core.createDocument({ id: 'letter', docType: 'doc', title: 'Letter', body: '{"text":"Dear Ann"}' }))
  sync(laptop, desktop)
  const write = (device: TestDevice, words: string) =>
    device.run((core) => {
      time += 1000
      core.updateWidget('a', { content: `first${words}` })
      core.updateDocument('letter', { body: JSON.stringify({ text: `Dear Ann${words}` }) })
    })
  write(desktop, ', and more')
  write(laptop, ' draft')
  write(laptop, '')
  sync(desktop, laptop, desktop)
  const seen = (device: TestDevice) => [device.core.getWidget('a')?.content, device.core.getDocument('letter')?.body]
  const wanted = ['first, and more', '{"text":"Dear Ann, and more"}']
  expect([seen(laptop), seen(desktop)]).toEqual([wanted, wanted])
})

test('two who write in one cell of a table without a line both keep their words, and both are told where they wrote the same', () => {
  laptop.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Desk' })
    const column = (id: string, type: 'text-short' | 'single-select') => ({ id, type, label: id, config: {} })
    const schema = { columns: [column('what', 'text-short'), column('when', 'text-short'), column('state', 'single-select')] }
    core.createTable({ id: 'table', taskId: 'desk', title: 'Fair', schema })
    core.createWidget({ id: 'a', taskId: 'desk', kind: 'table', content: 'table' })
    core.createRow({ id: 'row', tableId: 'table', cells: { what: 'Cakes', when: 'noon', state: 'new' } })
  })
  sync(laptop, desktop)
  const write = (device: TestDevice, cells: Record<string, string>) => device.run((core) => core.updateRow('row', { cells }))
  write(laptop, { what: 'Cakes and tea', when: 'ten', state: 'paid' })
  time += 10_000
  write(desktop, { what: 'Home-made Cakes', when: 'one', state: 'late' })
  time += 10_000
  const told: unknown[] = []
  for (const device of [laptop, desktop, desktop, laptop])
    for (const _ of syncPass(device, personalRoad(service), ({ apart = [] }) =>
      told.push(...apart.map(({ id }) => `${device.name} ${id}`)),
    ));
  const cells = { what: 'Home-made Cakes and tea', when: 'ten / one', state: 'late' }
  expect([laptop, desktop].map((device) => device.core.getRow('table', 'row')?.cells)).toEqual([cells, cells])
  expect(told).toEqual(['desktop a', 'laptop a'])
})
