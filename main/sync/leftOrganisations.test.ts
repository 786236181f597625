import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { orgRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

let device: TestDevice
beforeAll(async () => {
  device = await TestDevice.open('laptop', () => 1_700_000_000_000)
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
beforeEach(() => {
  device.clear()
  device.run((core) => core.setActiveOrgId('studio'))
})
afterAll(() => {
  device.end()
  vi.restoreAllMocks()
})

const STUDIO = [{ id: 'studio', name: 'Studio' }]
const list = (table: string) =>
  device.core.getDb().prepare(`SELECT org_id || ' ' || title FROM ${table} WHERE title != '' ORDER BY 1`).pluck().all()
const note = (taskId: string, id: string, content: string) => ({ id, taskId, kind: 'sticky' as const, title: '', content })

test('what an organisation shared goes with it; what never reached it, and what is one’s own, stays', () => {
  device.run((core) => {
    core.createNode({ id: 'desk', parentId: null, kind: 'task', title: 'Opening' })
    core.createNode({ id: 'other', parentId: null, kind: 'task', title: 'Accounts' })
    core.createWidget(note('desk', 'theirs', 'from others'))
    core.createDocument({ id: 'sent', docType: 'doc', title: 'Sent' })
    core.getDb().exec("INSERT INTO zv_knowledge (id, title, created_at, updated_at, org_id) VALUES ('k', 'Own note', 1, 1, 'studio')")
    core.getDb().exec(
      `INSERT INTO events (id, event_type, category, object_id, recorded_at, actor, organisation_id)
       VALUES ('e', 'made', 'desk', 'desk', '', 'ada', 'studio')`,
    )
    core.findLeftOrganisations('ada', STUDIO)
  })
  const studio = orgRoad(new TestService(), 'studio')
  for (const _ of syncPass(device, studio));
  device.run((core) => {
    core.createWidget(note('desk', 'mine', 'typed on the train'))
    core.createDocument({ id: 'unsent', docType: 'doc', title: 'Unsent' })
    core.setActiveOrgId('personal')
    core.createDocument({ id: 'private', docType: 'doc', title: 'Private' })
  })

  const left = (accountId: string, now = STUDIO) => device.run((core) => core.findLeftOrganisations(accountId, now))
  expect([left('ada'), left('ben', [])]).toEqual([[], []])
  expect(left('ada', [])).toEqual([{ id: 'studio', name: 'Studio', unsent: 2 }])

  expect(device.run((core) => core.removeLeftOrganisation('studio', true))).toBe(true)
  expect([list('nodes'), list('documents'), list('zv_knowledge')]).toEqual([
    ['personal Opening'],
    // The note has a file of its own.
    ['personal Private', 'personal Unsent', 'personal typed on the train'],
    ['personal Own note'],
  ])
  expect(device.core.getDb().prepare('SELECT content FROM widgets').pluck().all()).toEqual(['typed on the train'])
  // To be sent with the person's own workspace, and no word of it to the organisation.
  const { upserts, deletes } = device.run((core) => core.pendingPersonal())
  const sent = upserts.filter(({ itemType }) => itemType === 'node' || itemType === 'widget')
  expect([sent.map(({ itemType }) => itemType), deletes]).toEqual([['node', 'widget'], []])
  expect([device.run((core) => core.pendingOrg('studio')), left('ada', [])]).toEqual([{ upserts: [], deletes: [] }, []])

  // Invited again: the desk of which something was kept is there like the others.
  for (const _ of syncPass(device, studio));
  expect([list('nodes'), device.core.getDb().prepare('SELECT content FROM widgets ORDER BY 1').pluck().all()]).toEqual([
    ['personal Opening', 'studio Accounts', 'studio Opening'],
    ['from others', 'typed on the train'],
  ])
})

test('the open workspace is never removed, and without a wish to keep it nothing of the organisation stays', () => {
  device.run((core) => core.createDocument({ id: 'unsent', docType: 'doc', title: 'Unsent' }))
  expect(device.run((core) => core.removeLeftOrganisation('studio', false))).toBe(false)
  device.run((core) => core.setActiveOrgId('personal'))
  expect(device.run((core) => core.removeLeftOrganisation('studio', false))).toBe(true)
  expect(list('documents')).toEqual([])
})

test('what is kept goes on naming the rest of it, also in earlier states of its desk', () => {
  const db = device.core.getDb()
  device.run((core) => {
    core.createNode({ id: 'desk-of-accounts', parentId: null, kind: 'task', title: 'Accounts' })
    core.createWidget(note('desk-of-accounts', 'note-of-accounts', ''))
    core.createTable({ id: 'table-of-people', title: 'People' })
    const config = { tableId: 'table-of-people' }
    core.createTable({
      id: 'table-of-things',
      title: 'Things',
      schema: { columns: [{ id: 'who', type: 'relation', label: 'Who', config }] },
    })
    db.exec(`INSERT INTO canvas_snapshots (id, task_id, at, label, widget_count, payload)
      VALUES ('before', 'desk-of-accounts', 1000, '', 1, '[{"id":"note-of-accounts"}]')`)
    core.setActiveOrgId('personal')
    core.removeLeftOrganisation('studio', true)
  })
  const one = (question: string) => db.prepare(question).pluck().get()
  expect([
    one("SELECT schema_json ->> '$.columns[0].config.tableId' FROM zv_tables WHERE title = 'Things'"),
    one("SELECT payload ->> '$[0].id' FROM canvas_snapshots"),
  ]).toEqual([one("SELECT id FROM zv_tables WHERE title = 'People'"), one('SELECT id FROM widgets')])
})
