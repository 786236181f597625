// What stands on a shared desk is carried off it or deleted, while others or its owner's other computer write in it.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { PendingDelete, PendingUpsert } from '../../shared/sync/items.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { personalRoad, sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

type Item = ReturnType<TestService['put']>['item']
/** Of shared desks, where each row tells whether whoever asks has brought it. */
class PeopleService extends TestService {
  private readonly makers = new Map<string, string>()

  as(account: string): TestService {
    const keyOf = ({ itemType, id, rootId }: Pick<Item, 'itemType' | 'id' | 'rootId'>) => `${itemType} ${id} ${rootId}`
    const seen = (item: Item): Item => ({ ...item, isOwn: this.makers.get(keyOf(item)) === account })
    return Object.assign(Object.create(this) as TestService, {
      put: (change: PendingUpsert | PendingDelete) => {
        const isThere = this.since(0).items.some((item) => keyOf(item) === keyOf(change) && !item.deleted)
        const { done, item } = this.put(change)
        if (done && !isThere) this.makers.set(keyOf(change), account)
        return { done, item: seen(item) }
      },
      since: (cursor: number) => {
        const { items, now } = this.since(cursor)
        return { items: items.map(seen), now }
      },
    })
  }
}

let time = 1_700_000_000_000
const devices: TestDevice[] = []
let [laptop, desktop, tom, eve]: TestDevice[] = []
beforeAll(async () => {
  for (const name of ['laptop', 'desktop', 'tom', 'eve']) devices.push(await TestDevice.open(name, () => time++))
  for (const { core } of devices) core.setPlatform(createStandInPlatform())
  ;[laptop, desktop, tom, eve] = devices
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterAll(() => {
  for (const device of devices) device.end()
  vi.restoreAllMocks()
})

let people: PeopleService
let own: Map<string, TestService>
const ownerOf = ({ name }: TestDevice) => (name === 'tom' || name === 'eve' ? name : 'ada')
function sync(...chosen: (TestDevice | undefined)[]): void {
  for (const device of chosen as TestDevice[]) {
    time += 1000
    const account = ownerOf(device)
    for (const road of [sharedRoad(people.as(account)), personalRoad(own.get(account) ?? new TestService())])
      for (const _ of syncPass(device, road));
  }
}
const syncAll = () => {
  for (let round = 0; round < 6; round++) sync(...devices)
}
const write = (device: TestDevice | undefined, content: string) => {
  time += 1000
  device?.run((core) => core.updateWidget('note', { content }))
}
const carry = (device: TestDevice | undefined, taskId: string) => device?.run((core) => core.updateWidget('note', { taskId }))
/** What stands on a desk, on each of these. */
const textsOn = (desk: string, ...chosen: (TestDevice | undefined)[]) =>
  chosen.map((device) => device?.core.listWidgetsByTask(desk).map(({ content }) => content))

beforeEach(() => {
  for (const device of devices) device.clear()
  people = new PeopleService()
  own = new Map(['ada', 'tom', 'eve'].map((account) => [account, new TestService()]))
  laptop?.run((core) => {
    for (const id of ['desk', 'private']) core.createNode({ id, kind: 'task', title: id })
    core.createWidget({ id: 'note', taskId: 'desk', kind: 'note', content: 'Cake' })
  })
  sync(laptop, desktop)
  laptop?.run((core) => core.stampSharedDesk('desk'))
  sync(laptop, desktop, tom, eve, laptop)
})

test('the words of both computers are in it', () => {
  write(desktop, 'Cake\nCandles')
  carry(laptop, 'private')
  write(laptop, 'Cake for Tom')
  syncAll()
  expect(textsOn('private', laptop, desktop)).toEqual([['Cake for Tom\nCandles'], ['Cake for Tom\nCandles']])
})

test('carried off and back, it is there again for everybody', () => {
  carry(laptop, 'private')
  sync(laptop)
  carry(laptop, 'desk')
  syncAll()
  expect(textsOn('desk', ...devices)).toEqual(devices.map(() => ['Cake']))
})

test('what others had sent before they heard of it goes along', () => {
  write(eve, 'Cake and tea')
  sync(eve)
  carry(laptop, 'private')
  sync(laptop, laptop, tom)
  expect([textsOn('private', laptop), textsOn('desk', tom)]).toEqual([[['Cake and tea']], [[]]])
})

test('for whoever had yet to send their words it stays, and its owner sees both', () => {
  carry(laptop, 'private')
  sync(laptop)
  write(tom, 'Cake and tea')
  syncAll()
  expect(textsOn('desk', ...devices)).toEqual(devices.map(() => ['Cake and tea']))
  expect(textsOn('private', laptop, desktop)).toEqual([['Cake'], ['Cake']])
})

test('its owner, who is writing in it just then, does not write on the desk', () => {
  carry(laptop, 'private')
  sync(laptop)
  write(tom, 'Cake and tea')
  sync(tom, tom, laptop)
  laptop?.run((core) => core.updateWidget(core.followCarried('note', 'Cake'), { content: 'Cake, secretly' }, 'Cake'))
  expect([textsOn('private', laptop), textsOn('desk', laptop)]).toEqual([[['Cake, secretly']], [['Cake and tea']]])
})

test('it stays where it was carried when the desk is private again before the other computer has heard where', () => {
  carry(desktop, 'private')
  sync(desktop)
  for (const _ of syncPass(laptop as TestDevice, sharedRoad(people.as('ada'))));
  for (const device of [laptop, desktop]) device?.run((core) => core.pruneSharedDesk('desk'))
  for (let round = 0; round < 4; round++) sync(laptop, desktop)
  expect(textsOn('private', laptop, desktop)).toEqual([['Cake'], ['Cake']])
})

test('somebody deletes it while two others write in it: it comes back with the words of both', () => {
  eve?.run((core) => core.deleteWidget('note'))
  write(laptop, 'Cake and tea')
  write(tom, 'Sweet Cake')
  sync(eve)
  syncAll()
  expect(textsOn('desk', ...devices)).toEqual(devices.map(() => ['Sweet Cake and tea']))
})

/** On everybody's desk. */
function showGuest(table: string, row: string): void {
  const columns = ['who', 'what'].map((id) => ({ id, type: 'text-short' as const, label: id, config: {} }))
  laptop?.run((core) => {
    core.createTable({ id: table, taskId: 'desk', title: 'Guests', schema: { columns } })
    core.createWidget({ id: `${table} shown`, taskId: 'desk', kind: 'table', content: table })
    core.createRow({ id: row, tableId: table, cells: { who: 'Tom' } })
  })
  syncAll()
}

test('a row that somebody has written in and deleted stays where another writes in it', () => {
  showGuest('table', 'row')
  eve?.run((core) => {
    core.updateRow('row', { cells: { who: 'Tom', what: 'Tea' } })
    core.deleteRow('row')
  })
  laptop?.run((core) => core.updateRow('row', { cells: { who: 'Tom and Ann' } }))
  syncAll()
  for (const { core } of devices) expect(core.getRow('table', 'row')?.cells.who).toBe('Tom and Ann')
})

test('a cell that another changed first is news for whoever shows the row', () => {
  showGuest('list', 'guest')
  tom?.run((core) => core.updateRow('guest', { cells: { who: 'Tom', what: 'Tea' } }))
  time += 1000
  const own = laptop?.run((core) => core.updateRow('guest', { cells: { who: 'Tom and Ann' } }))
  syncAll()
  const row = laptop?.run((core) => core.getRow('list', 'guest'))
  expect(row?.cells).toEqual({ who: 'Tom and Ann', what: 'Tea' })
  expect(row?.updatedAt).toBeGreaterThan(own?.updatedAt ?? 0)
})

test('brought back from the trash, it is not taken from whoever has its later words', () => {
  write(eve, 'Cake and tea')
  sync(eve, tom)
  tom?.run((core) => core.deleteWidget('note'))
  for (const _ of syncPass(tom as TestDevice, sharedRoad(people.as('tom'))));
  sync(laptop)
  laptop?.run((core) => core.restoreWidget('note'))
  syncAll()
  expect(textsOn('desk', ...devices)).toEqual(devices.map(() => ['Cake and tea']))
})

test('a task that is carried off the desk is on both computers of its owner, with the words of both', () => {
  laptop?.run((core) => {
    core.createNode({ id: 'party', kind: 'task', title: 'Party' })
    core.createNode({ id: 'task', kind: 'task', title: 'Cake', parentId: 'party', description: 'Bake' })
  })
  sync(laptop, desktop)
  laptop?.run((core) => core.stampSharedDesk('party'))
  syncAll()
  desktop?.run((core) => core.updateNode('task', { description: 'Buy flour. Bake' }))
  time += 1000
  laptop?.run((core) => core.updateNode('task', { description: 'Bake, eat' }))
  desktop?.run((core) => core.updateNode('task', { parentId: 'private' }))
  syncAll()
  for (const device of [laptop, desktop])
    expect(device?.core.getNode('task')).toMatchObject({ description: 'Buy flour. Bake, eat', parentId: 'private', trashedAt: null })
})

test('deleted and brought back by somebody while another writes in it, it has the words of the other', () => {
  laptop?.run((core) => core.createNode({ id: 'task', kind: 'task', title: 'Cake', parentId: 'desk', description: 'Bake' }))
  syncAll()
  tom?.run((core) => [core.deleteWidget('note'), core.trashNode('task')])
  sync(tom)
  tom?.run((core) => [core.restoreWidget('note'), core.restoreTree('task')])
  write(laptop, 'Cake and tea')
  laptop?.run((core) => core.updateNode('task', { description: 'Bake, eat' }))
  syncAll()
  expect(textsOn('desk', ...devices)).toEqual(devices.map(() => ['Cake and tea']))
  expect(devices.map(({ core }) => core.getNode('task')?.description)).toEqual(devices.map(() => 'Bake, eat'))
})

test('who may only look from now on keeps also what they write before the desk comes again', () => {
  const theirs = people.as('tom')
  tom?.run((core) => {
    core.noteForeignRoots({ desk: 'ada' })
    core.yieldDesk('desk')
  })
  write(tom, 'Cake and tea')
  tom?.run((core) => {
    core.applyItems(theirs.since(0).items, sharedRoad(theirs).source)
    core.yieldDesk('desk')
  })
  const texts = tom?.core.getDb().prepare<[], string>("SELECT content FROM widgets WHERE id != 'note'").pluck().all()
  expect(texts).toEqual(['Cake and tea'])
})

test('who is removed keeps what they had yet to send of the notes of the desk itself', () => {
  tom?.run((core) => {
    core.noteForeignRoots({ desk: 'ada' })
    core.updateNode('desk', { description: 'Bring tea' })
    core.pruneSharedDesk('desk')
  })
  const kept = tom?.core.getDb().prepare("SELECT title, description FROM nodes WHERE kind = 'task'").all()
  expect(kept).toEqual([{ title: 'desk (my changes)', description: 'Bring tea' }])
})
