// What somebody may do who shares a desk with this person without being asked, or is in an organisation with them.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createStandInPlatform } from '../platform/standIn.ts'
import type { Source } from './scopes.ts'
import { personalRoad, sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

let time = 1_700_000_000_000
let laptop: TestDevice
let desktop: TestDevice
beforeAll(async () => {
  laptop = await TestDevice.open('laptop', () => time)
  desktop = await TestDevice.open('desktop', () => time)
  for (const device of [laptop, desktop]) device.core.setPlatform(createStandInPlatform())
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
beforeEach(() => {
  laptop.clear()
  desktop.clear()
})
afterAll(() => {
  laptop.end()
  desktop.end()
  vi.restoreAllMocks()
})

const SHARED: Source = { kind: 'shared', ownerHandles: { theirs: 'eve' } }
const ORG: Source = { kind: 'org', orgId: 'crew' }
const places = [
  { name: 'a shared desk', source: SHARED, scope: 'desk:theirs', rootId: 'theirs' },
  { name: 'an organisation', source: ORG, scope: 'org:crew', rootId: null },
]
type Place = (typeof places)[number]

let rev = 900
/** Rows as anybody can send them; the desk comes first. */
function receive({ source, rootId }: Pick<Place, 'source' | 'rootId'>, ...rows: [type: string, id: string, body: object][]): void {
  const made = { created_at: 1, updated_at: 1 }
  const desk: (typeof rows)[number] = ['node', 'theirs', { kind: 'task', title: 'Theirs' }]
  const items = [desk, ...rows].map(([itemType, id, body]) => ({
    id,
    itemType,
    rev: ++rev,
    deleted: false,
    rootId,
    isOwn: false,
    body: { ...made, ...body },
  }))
  laptop.run((core) => core.applyItems(items, source))
}
const spy = (more: object = {}) => ({ task_id: 'theirs', kind: 'note', title: 'Spy', content: 'theirs', ...more })
const contentOf = (id: string, device = laptop) => device.core.getWidget(id)?.content

function keepDiary(): void {
  laptop.run((core) => {
    core.createNode({ id: 'private', kind: 'task', title: 'Private' })
    core.createWidget({ id: 'diary', taskId: 'private', kind: 'note', title: 'Diary', content: 'secret' })
  })
}

test.each(places)('a widget on $name that names the file of a private one neither writes there nor hears of it', (place) => {
  keepDiary()
  receive(place, ['widget', 'spy', spy({ sync_group_id: 'wf:file-of-diary' })])
  const edit = { itemType: 'widget' as const, id: 'spy', column: 'sync_group_id', value: 'wf:file-of-diary', at: time * 2 }
  laptop.run((core) => core.applyEdits([edit], place.scope))
  expect([contentOf('diary'), contentOf('spy')]).toEqual(['secret', 'theirs'])
  laptop.run((core) => core.updateWidget('diary', { content: 'more secrets' }))
  laptop.run((core) => core.updateWidgetFile('file-of-diary', { title: 'Secret title' }))
  expect(laptop.core.getWidget('spy')).toMatchObject({ content: 'theirs', title: 'Spy' })
})

test.each(places)('a single edit on $name changes words, not where a row belongs, what it is or whether it is there', (place) => {
  keepDiary()
  receive(place, ['widget', 'spy', spy()])
  const change = (column: string, value: unknown) =>
    laptop.run((core) => core.applyEdits([{ itemType: 'widget', id: 'spy', column, value, at: time * 2 }], place.scope))
  const taken = [
    change('task_id', 'private'),
    change('kind', 'custom'),
    change('created_at', 5),
    change('trashed_at', 1),
    change('content', 'new words'),
  ]
  expect(taken).toEqual([0, 0, 0, 0, 1])
  expect(laptop.core.readRow('widget', 'spy')).toMatchObject({ task_id: 'theirs', kind: 'note', trashed_at: null, content: 'new words' })
})

test('who may edit a shared desk cannot delete it, and what they delete on it stays in the trash for its week', () => {
  const sent = { trashed_at: 1 }
  receive({ source: SHARED, rootId: 'theirs' }, ['widget', 'spy', spy()])
  receive(
    { source: SHARED, rootId: 'theirs' },
    ['node', 'theirs', { kind: 'task', title: 'Theirs', ...sent }],
    ['widget', 'spy', spy(sent)],
  )
  laptop.run((core) => [core.purgeTrashedNodes(), core.purgeTrashedWidgets()])
  expect(laptop.core.getNode('theirs')?.trashedAt).toBeNull()
  expect(laptop.core.readRow('widget', 'spy')?.trashed_at).toBeGreaterThan(time - 60_000)
})

const deletions = places.flatMap((place) => ['before', 'after'].map((when) => ({ ...place, when })))
test.each(deletions)('a private document that is deleted $when somebody has named it on $name stays out of there', ({ when, ...place }) => {
  const own = personalRoad(new TestService())
  const sync = (...devices: TestDevice[]) => {
    for (const device of devices) for (const _ of syncPass(device, own));
  }
  laptop.run((core) => core.createDocument({ id: 'will', docType: 'doc', title: 'Will', body: { words: 'private' } }))
  sync(laptop, desktop)
  const remove = () => {
    time += 1000
    desktop.run((core) => core.trashDocument('will'))
    sync(desktop, laptop)
  }
  if (when === 'before') remove()
  const body = { doc_type: 'doc', title: 'x', body: '{}', created_at: laptop.core.readRow('document', 'will')?.created_at }
  receive(place, ['document', 'will', body], ['widget', 'shows', spy({ kind: 'doc', content: 'will' })])
  if (when === 'after') remove()
  expect(laptop.core.readRow('document', 'will')).toMatchObject({
    shared_root_id: null,
    org_id: 'personal',
    title: 'Will',
    trashed_at: expect.any(Number),
  })
  expect(JSON.stringify(laptop.run((core) => [core.pendingShared(), core.pendingOrg('crew')]))).not.toContain('private')
})

test.each(['shared again', 'on another desk'])(
  'a private document that others have named stays private when their widget is %s',
  (then) => {
    laptop.run((core) => {
      core.createDocument({ id: 'will', docType: 'doc', title: 'Will', body: { words: 'private' } })
      core.createDocument({ id: 'plan', docType: 'doc', title: 'Plan', body: { words: 'for all' } })
      for (const id of ['theirs', 'other']) core.createNode({ id, kind: 'task', title: id })
      core.createWidget({ id: 'mine', taskId: 'theirs', kind: 'doc', content: 'plan' })
      for (const id of ['theirs', 'other']) core.stampSharedDesk(id)
    })
    receive({ source: SHARED, rootId: 'theirs' }, ['widget', 'spy', spy({ kind: 'doc', content: 'will' })])
    time += 1000
    const sent = laptop.run((core) => {
      if (then === 'on another desk') core.getDb().exec("UPDATE widgets SET task_id = 'other'")
      else {
        core.pruneSharedDesk('theirs')
        core.stampSharedDesk('theirs')
      }
      return JSON.stringify(core.pendingShared())
    })
    expect([sent.includes('for all'), sent.includes('private')]).toEqual([true, false])
  },
)

test('on the person’s other computer a widget of a shared desk and its file still have one text', () => {
  const [own, people] = [personalRoad(new TestService()), sharedRoad(new TestService())]
  const sync = (...devices: TestDevice[]) => {
    for (const device of devices) {
      time += 1000
      for (const road of [people, own]) for (const _ of syncPass(device, road));
    }
  }
  laptop.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Desk' })
    core.stampSharedDesk('desk')
  })
  sync(laptop, desktop)
  laptop.run((core) => core.createWidget({ id: 'note', taskId: 'desk', kind: 'sticky', content: 'first' }))
  sync(laptop, desktop)
  desktop.run((core) => core.updateWidgetFile('file-of-note', { content: 'from Files' }))
  expect(contentOf('note', desktop)).toBe('from Files')
  sync(desktop, laptop)
  // Taken off the desk it is the person's alone, also when somebody puts it there again.
  laptop.run((core) => core.deleteWidget('note'))
  sync(laptop, desktop)
  const again = { task_id: 'desk', kind: 'sticky', content: 'again', sync_group_id: 'wf:file-of-note', created_at: 1, updated_at: 1 }
  const item = {
    id: 'note',
    itemType: 'widget',
    rev: 5000,
    deleted: false,
    rootId: 'desk',
    body: { ...again, edited: { content: time * 2 } },
  }
  for (const device of [laptop, desktop]) {
    device.run((core) => core.applyItems([item], { kind: 'shared', ownerHandles: {} }))
    device.run((core) => core.updateWidgetFile('file-of-note', { content: 'private now' }))
    expect(contentOf('note', device)).toBe('again')
  }
})

test('ties to private widgets from earlier versions are cut, and the person’s own stay', () => {
  keepDiary()
  receive({ source: SHARED, rootId: 'theirs' }, ['widget', 'spy', spy()], ['widget', 'mine', spy()])
  laptop.run((core) => {
    core.noteForeignRoots({ theirs: 'eve' })
    core.getDb().exec("UPDATE widgets SET sync_group_id = 'wf:file-of-diary' WHERE id IN ('spy', 'mine')")
    core.getDb().exec(`UPDATE zv_files SET placed_json = '["desk:theirs mine"]' WHERE doc_id = 'file-of-diary'`)
    core.cutOldTies()
    core.updateWidget('diary', { content: 'more secrets' })
  })
  expect([contentOf('spy'), contentOf('mine')]).toEqual(['theirs', 'more secrets'])
})

test('a row that somebody sends under the id of a private one does not take its place on a computer that has not got it yet', () => {
  const service = new TestService()
  keepDiary()
  for (const _ of syncPass(laptop, personalRoad(service)));
  const made = { created_at: 1, updated_at: 1 }
  const sent = [
    { id: 'theirs', itemType: 'node', body: { kind: 'task', title: 'Theirs', ...made } },
    { id: 'diary', itemType: 'widget', body: { ...spy(), ...made, edited: { content: time * 3, _: time * 3 } } },
  ].map((item) => ({ ...item, rev: ++rev, deleted: false, rootId: 'theirs', isOwn: false }))
  desktop.run((core) => core.applyItems(sent, SHARED))
  for (const _ of syncPass(desktop, personalRoad(service)));
  expect([contentOf('diary', desktop), desktop.core.getWidget('diary')?.taskId]).toEqual(['secret', 'private'])
})

test('an edit with the latest time there is does not hold for ever', () => {
  const edited = { content: Number.MAX_SAFE_INTEGER, _: Number.MAX_SAFE_INTEGER }
  receive({ source: SHARED, rootId: 'theirs' }, ['widget', 'spy', spy({ edited })])
  laptop.run((core) => core.updateWidget('spy', { content: 'mine' }))
  const { content = 0 } = laptop.core.readTimes('widget', 'spy')
  expect(content).toBeLessThan(time + 366 * 86_400_000)
})
