import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { createTimeBlock } from '../../calendar/blocks.ts'
import { createCalendar, replaceEventsInWindow } from '../../calendar/calendars.ts'
import { createDocument } from '../../db/documents.ts'
import { createNode } from '../../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidget } from '../../db/widgets.ts'
import { createKnowledge } from '../../knowledge/entries/index.ts'
import { createWorkItem } from '../../workItems/store.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { askWorkspace, askWorkspaceStream } from './ask.ts'

let workspace: TestDatabase
let kiln = ''
let letter = ''
beforeAll(() => {
  workspace = openTestDatabase()
  const body = {
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Doors open at eleven. The kiln is fired.' }] }],
  }
  letter = createDocument({ docType: 'doc', title: 'Invitation', body }).id
  kiln = createKnowledge({ title: 'Who fixes the kiln', body: '--- Jonas, before it is fired.' }).id
})
afterAll(() => workspace.end())
let client: ReturnType<typeof answerWith> | undefined
afterEach(() => client?.end())
const script = (...replies: Parameters<typeof answerWith>[0]) => {
  client?.end()
  client = answerWith(replies)
}

test('an answer names what it rests on, and is given again until the workspace changes', async () => {
  script('{"answer": "Jonas [9], on Tuesdays [2, 1].", "sources": [1, 2, 7]}')
  const question = 'Who is there when the kiln is fired?'
  const answer = await askWorkspace(question)
  if (!answer.ok) throw new Error(answer.error)
  const [first, second] = answer.sources.map(({ docId }) => docId)
  expect([first, second].sort()).toEqual([kiln, letter].sort())
  // The numbers count the cited ones, in the order in which the answer names them.
  expect(answer).toMatchObject({ answer: 'Jonas, on Tuesdays [1, 2].', citedDocIds: [second, first] })
  const sent = JSON.stringify(client?.bodies[0]?.messages)
  expect(sent).toContain('Question: Who is there when the kiln is fired?')
  expect(sent).not.toContain('--- Jonas')

  expect(await askWorkspace(` ${question} `)).toMatchObject({ cached: true, answer: answer.answer })
  createKnowledge({ title: 'Kiln', body: 'Fired by nobody now.' })
  script('{"answer": "Nobody now."}')
  expect(await askWorkspace(question)).toMatchObject({ ok: true, answer: 'Nobody now.', citedDocIds: [] })
})

test('a question on something else finds its entry, whatever was asked before', async () => {
  const asked = [
    'Where is the code of the server room?',
    'Who keeps the keys of the server room?',
    'Which racks does the server room have?',
  ]
  for (const title of ['Code', 'Keys', 'Racks']) createKnowledge({ title: `${title} of the server room`, body: 'In the safe.' })
  const { id } = createKnowledge({ title: 'Printer contract', body: 'It ends in May.' })
  const history = asked.map((question) => ({ question, answer: 'In the safe.' }))
  script('{"answer": "In May [1]."}')
  const answer = await askWorkspace('When does the printer contract end?', history)
  expect(answer.sources[0]?.docId).toBe(id)
})

test('what cannot be answered says why', async () => {
  expect(await askWorkspace('  ')).toMatchObject({ ok: false, error: 'Ask a question first.' })
  expect(await askWorkspace('What about the kiln?')).toMatchObject({ ok: false, needsApiKey: true })
  script('The kiln is fine.')
  expect(await askWorkspace('And the kiln?')).toEqual({ ok: false, error: 'AI did not return JSON', sources: [] })
  expect(await askWorkspace('xylophone?')).toMatchObject({ ok: true, sources: [] })
})

test('an answer arrives while it is written, from one open document too, and offers what could be made of it', async () => {
  const start = Date.now() + 3_600_000
  const actions = [
    { kind: 'create-table', title: 'Glazes', columns: [{ label: 'Name', type: 'relation' }] },
    { kind: 'schedule-event', title: 'Fire the kiln', startMs: start, durationMinutes: 1000 },
    { kind: 'schedule-event', title: 'Yesterday', startMs: 5 },
    { kind: 'delete-widget', widgetId: 'w', label: 'All' },
    { kind: 'create-task', title: 'Open day' },
  ]
  script('At nine [1], not [12].', JSON.stringify({ actions }))
  const pieces: string[] = []
  const document = { title: 'Plan', text: 'We fire at nine.' }
  const answer = await askWorkspaceStream('When?', null, (piece) => pieces.push(piece), { document })
  expect(pieces.join('')).toBe('At nine [1], not [12].')
  expect(answer).toMatchObject({
    answer: 'At nine [1], not.',
    sources: [{ docId: 'current-doc', title: 'Plan', cited: true }],
    proposals: [{ kind: 'schedule-event', durationMinutes: 480 }, { kind: 'create-task' }],
  })
})

test('what was added to a question is read too, also where nothing else says anything about it', async () => {
  const { id: taskId } = createNode({ kind: 'task', title: 'Studio' })
  const { id } = createWidget({ taskId, kind: 'note', title: 'Glazes', content: 'Zaffre needs 1240 degrees.' })
  script('It needs 1240 degrees.', '{"actions": []}')
  const ask = (added?: object) => askWorkspaceStream('xylophone?', null, () => {}, { added })
  expect(await ask({ contextIds: [`widget:${id}`], taskId })).toMatchObject({ ok: true, answer: 'It needs 1240 degrees.' })
  expect(JSON.stringify(client?.bodies[0]?.messages)).toContain('Zaffre needs 1240 degrees.')
})

test('what is due and planned is known, though no document says it', async () => {
  const now = Date.now()
  createWorkItem({ title: 'Hand in the placement log', dueAt: new Date(now + 86_400_000).toISOString() })
  createTimeBlock({ title: 'Fire the zaffre bowls', startMs: now + 3_600_000, durationMin: 60 })
  const question = 'xylophone: what is coming up?'
  script('The log tomorrow.', '{"actions": []}')
  expect(await askWorkspaceStream(question, null, () => {})).toMatchObject({ answer: 'The log tomorrow.', sources: [] })
  const sent = JSON.stringify(client?.bodies[0]?.messages)
  for (const said of ['Today is ', 'Hand in the placement log', 'Fire the zaffre bowls']) expect(sent).toContain(said)
  script('{"answer": "The log."}', '{"actions": []}')
  expect(await askWorkspace(question)).toMatchObject({ answer: 'The log.' })
  const linked = createCalendar({ provider: 'ics', name: 'Placement', sourceRef: 'x' }).id
  replaceEventsInWindow(linked, now, now + 86_400_000, [{ uid: 'a', title: 'Meet Sam', startMs: now + 60_000, endMs: now + 120_000 }])
  script('{"answer": "Sam, then the log."}', '{"actions": []}')
  expect(await askWorkspace(question)).toMatchObject({ answer: 'Sam, then the log.' })
  // One open document is asked about alone.
  script('At nine [1].', '{"actions": []}')
  await askWorkspaceStream(question, null, () => {}, { document: { title: 'Plan', text: 'We fire at nine.' } })
  expect(JSON.stringify(client?.bodies[0]?.messages)).not.toContain('placement log')
})
