// Every tool, asked by the official client: once for something it can do, once for something it has to refuse.
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { endOfDueDay } from '../../shared/workItems/due.ts'
import { listDocSnapshots } from '../db/documentSnapshots.ts'
import { createDocument, getDocument, listDocuments, updateDocument } from '../db/documents.ts'
import { ingestFromBuffer } from '../db/files.ts'
import { createNode } from '../db/nodes.ts'
import { listSnapshots } from '../db/snapshots.ts'
import { createTable, getTable, listRows } from '../db/tables.ts'
import { createWidget, getWidget } from '../db/widgets.ts'
import { saveTranscriptSegments } from '../meetings/segments.ts'
import { createMeeting } from '../meetings/store.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { workspaceDeps } from './deps/index.ts'
import { TOOL_ORDER } from './mcp/order.ts'
import { RESULT_CHAR_CAP } from './mcp/results.ts'
import { workspaceTools } from './mcp/workspaceServer.ts'
import { callTool, type OpenApi, openApi, type ToolAnswer } from './testClient.ts'
import { createToken } from './tokens.ts'

/**
 * Everything here runs the workspace tools through a connected client and then looks into the
 * database functions to see what the answers left behind. Each test starts from a newly opened api
 * and a client with its own write token; both are held in these two variables, which are filled
 * before the test and read by `call`. The first test walks one desk through nearly the whole set
 * of tools, and the later ones each set up their own data and hold a single promise: history,
 * round trips, long lists, outgoing traffic, days.
 */
let api: OpenApi
let client: Client
// The raw secret exists only in the return value of createToken, since the table keeps its hash,
// so it goes straight into the connection. The scope has to be given: without a known one the
// token would fall back to `read`, and the tools that change things are what is tested here.
beforeEach(async () => {
  api = await openApi(createStandInPlatform)
  client = await api.connect(createToken('Agent', ['write']).secret)
})
afterEach(() => api.end())
/**
 * Reads `client` at the moment of the call, so this one helper serves every test although the
 * client is replaced before each.
 */
const call = (name: string, args?: Record<string, unknown>): Promise<ToolAnswer> => callTool(client, name, args)

// One table of cases drives the test: each step is asked with good arguments, then with bad ones,
// and the ids from the answers feed the steps below it. The workspace therefore grows from step to
// step, and a step moved above the one that makes its desk, table or widget would fail.
test('each tool does what it says and refuses with a sentence what it cannot do', async () => {
  // Ids of what the steps have made, by short name. A name that is not filled yet reads as an
  // empty string, so a step in the wrong place shows up as a refusal by the tool and not as a
  // crash here.
  const made: Record<string, string> = {}
  const id = (name: string) => made[name] ?? ''
  // The file, the meeting and its transcript go in through the database side, so their ids are
  // known before the first step and need no entry in `made`.
  const file = await ingestFromBuffer({ buffer: Buffer.from('Cone 6, 1222°'), originalName: 'cones.txt' })
  const meeting = createMeeting({ title: 'Glaze talk', summary: 'Celadon it is' }).id
  // The start is 3,725.4 seconds, that is 62 minutes and 5.4 seconds. The recall_search step
  // expects it as [62:05]: minutes run on past the hour, and the fraction is cut off.
  saveTranscriptSegments(meeting, [{ speakerName: 'Ana', startMs: 3_725_400, endMs: 3_726_000, text: 'Use celadon' }])

  // Tool, good arguments, what the answer holds, bad arguments, the refusal.
  type Case = [string, Record<string, unknown>, string | RegExp, Record<string, unknown> | null, string]
  // Each case is a function because `id(...)` has to be read when its turn comes; in a plain array
  // all ids would still be empty. Order counts for the contents too: "No desks yet." holds only
  // before the first desk is made, and the column "day" is refused because the good call of the
  // same step has just added "Day". Bad arguments of null mean that no refusal is tried for that
  // tool.
  const steps: (() => Case)[] = [
    () => ['ombrix_list_desks', {}, 'No desks yet.', null, ''],
    () => ['ombrix_create_desk', { title: 'Kiln', description: 'Firing' }, 'Created desk', {}, 'ombrix_create_desk needs a title.'],
    () => [
      'ombrix_update_desk',
      { deskId: id('desk'), title: 'Kiln 2' },
      ': Kiln 2',
      { deskId: id('desk'), title: ' ' },
      'title cannot be emptied.',
    ],
    () => [
      'ombrix_create_widget',
      { deskId: id('desk'), kind: 'webview', content: 'HTTPS://clay.example/a' },
      'Added a browser window on HTTPS://clay.example/a to the desk',
      { deskId: id('desk'), kind: 'webview', content: 'clay example' },
      'A webview needs an http:// or https:// URL as its content.',
    ],
    () => [
      'ombrix_update_widget',
      { id: id('widget'), x: '10' },
      'Updated the webview',
      { id: id('widget'), width: 39.6 },
      'width must be at least 40',
    ],
    () => ['ombrix_read_desk', { deskId: id('desk') }, `· ${id('widget')}`, { deskId: 'x' }, 'No desk with that id.'],
    () => [
      'ombrix_create_document',
      { title: 'Plan', markdown: '# Steps\n- fire', deskId: id('desk') },
      'It is on the desk.',
      { title: 'Plan', docType: 'pdf' },
      'Unknown docType "pdf". Use one of doc, sheet, slides, map, design, draw.',
    ],
    () => ['ombrix_read_document', { id: id('document') }, '# Steps\n\n- fire', { id: 'x' }, 'No document with that id.'],
    () => [
      'ombrix_update_document',
      { id: id('document'), markdown: 'New' },
      '(body replaced)',
      { id: id('document'), rows: [] },
      'Nothing to change',
    ],
    () => ['ombrix_list_documents', { docType: 'doc' }, `${id('document')} · doc · Plan`, null, ''],
    () => [
      'ombrix_create_widget_file',
      { kind: 'task-list', title: 'Do', items: ['One'], deskId: id('desk') },
      'Created Task list file',
      { kind: 'web', title: 'x' },
      'Unknown kind "web".',
    ],
    () => [
      'ombrix_update_widget_file',
      { id: id('file'), items: [{ title: 'Two' }] },
      '1 task.',
      { id: id('file'), text: 'x' },
      'has no text to write',
    ],
    () => [
      'ombrix_create_table',
      {
        title: 'Firings',
        columns: [{ label: 'What' }, { label: 'State', type: 'single-select', options: ['Open', 'Done'] }],
        deskId: id('desk'),
      },
      'What (text-short), State (single-select). It is on the desk.',
      { title: 'T', columns: [{ label: 'A', type: 'text' }] },
      'Column "A" has type "text". Use one of text-short,',
    ],
    () => ['ombrix_list_tables', {}, `${id('table')} · Firings`, null, ''],
    () => [
      'ombrix_add_table_column',
      { tableId: id('table'), label: 'Day', type: 'date' },
      'Added column "Day"',
      { tableId: id('table'), label: 'day' },
      'already has a column',
    ],
    () => [
      'ombrix_update_table_column',
      { tableId: id('table'), column: 'what', label: 'Name' },
      '→ "Name"',
      { tableId: id('table'), column: 'Day', options: [] },
      'options only apply',
    ],
    () => [
      'ombrix_add_table_row',
      { tableId: id('table'), cells: { Name: 'Bisque' } },
      'Added row',
      { tableId: id('table'), cells: [] },
      'cells must be an object.',
    ],
    () => [
      'ombrix_update_table_row',
      { tableId: id('table'), rowId: id('row'), cells: { state: 'done' } },
      'Updated row',
      { tableId: id('table'), rowId: id('row'), cells: { State: 'gone' } },
      'do not fit their columns: State.',
    ],
    () => [
      'ombrix_add_table_rows',
      { tableId: id('table'), rows: [{ Name: 'A' }, 7] },
      'Added 1 of 2 rows to Firings. Skipped — row 2: not an object.',
      { tableId: id('table'), rows: [] },
      'non-empty',
    ],
    () => ['ombrix_table_rows', { tableId: id('table') }, `${id('row')}\tBisque\tDone\t`, { tableId: 'x' }, 'No table with that id.'],
    () => [
      'ombrix_create_work_item',
      { title: 'Order clay', intent: 'fyi' },
      'intent=to_know',
      { title: 'x', intent: 'later' },
      'Unknown intent "later".',
    ],
    () => [
      'ombrix_update_work_item',
      { id: id('item'), deskId: id('desk'), intent: 'to_do' },
      'intent=to_do',
      { id: id('item'), dueAt: 'soon' },
      'dueAt must be ISO-8601',
    ],
    () => ['ombrix_list_work_items', { deskId: id('desk') }, 'Order clay', null, ''],
    () => ['ombrix_get_work_item', { id: id('item') }, `desk: ${id('desk')}`, { id: '' }, 'No work item with that id.'],
    () => [
      'ombrix_snooze_work_item',
      { id: id('item') },
      'Woke "Order clay"',
      { id: id('item'), until: 'later' },
      'until must be ISO-8601',
    ],
    () => [
      'ombrix_set_work_item_state',
      { id: id('item'), state: 'completed' },
      '[completed]',
      { id: id('item'), state: 'done' },
      'Unknown state "done".',
    ],
    () => [
      'ombrix_create_knowledge',
      { title: 'Cones', body: 'Cone 6', tags: 'a, b' },
      'Created knowledge entry',
      { title: 'x' },
      'needs a title and a body.',
    ],
    () => [
      'ombrix_update_knowledge',
      { id: id('entry'), tags: '' },
      'Updated knowledge entry',
      { id: 'x', title: 'y' },
      'No knowledge entry with that id.',
    ],
    () => ['ombrix_list_knowledge', {}, `${id('entry')} · Cones\n    Cone 6`, null, ''],
    () => ['ombrix_search', { query: 'clay' }, 'Order clay', { query: 'a' }, 'at least 2 characters'],
    () => ['ombrix_create_template', { deskId: id('desk'), name: 'Firing' }, 'as a template', { deskId: id('desk') }, 'needs a name.'],
    () => ['ombrix_list_templates', {}, 'Firing', null, ''],
    () => [
      'ombrix_create_wire',
      { sourceWidgetId: id('widget'), targetWidgetId: id('note'), type: 'mirror' },
      '(mirror). It is switched off',
      { sourceWidgetId: id('widget'), targetWidgetId: id('widget') },
      'wired to itself',
    ],
    () => [
      'ombrix_update_wire',
      { deskId: id('desk'), id: id('wire'), enabled: true },
      'live',
      { deskId: id('desk'), id: 'x' },
      'No wire with that id',
    ],
    () => ['ombrix_list_wires', { deskId: id('desk') }, '· mirror · live', {}, 'needs a deskId.'],
    () => ['ombrix_create_meeting', { title: 'Call', transcript: 'Hello' }, 'Recorded meeting', {}, 'needs a title.'],
    () => ['ombrix_list_meetings', {}, 'Glaze talk', null, ''],
    () => [
      'recall_search',
      { query: 'celadon' },
      `[62:05] Ana: Use celadon\n    — in “Glaze talk” (meetingId: ${meeting})`,
      {},
      'needs a query.',
    ],
    () => ['recall_meeting', { meetingId: meeting }, '## Summary\nCeladon it is', {}, 'No meeting with that id.'],
    () => ['recall_recent_meetings', { limit: 1 }, 'Call', null, ''],
    () => [
      'ombrix_create_time_block',
      { title: 'Fire', start: '2026-03-04T09:00:00Z', durationMin: '30' },
      '· 30 min · Fire.',
      { title: 'x', start: '2026-03-04', durationMin: 4.9 },
      'between 5 and 1440',
    ],
    () => [
      'ombrix_update_time_block',
      { id: id('block'), durationMin: 1440.7 },
      '· 1440 min',
      { id: 'x', title: 'y' },
      'No time block with that id.',
    ],
    () => [
      'ombrix_calendar',
      { from: '2026-03-04', to: '2026-03-05' },
      '[planned] Fire · Ombrix',
      { from: '2026-03-04', to: '2026-03-04' },
      '"to" must be after "from".',
    ],
    () => ['ombrix_create_contact', { name: 'Ana', email: 'ana@clay.example' }, 'Added contact', {}, 'needs a name.'],
    () => [
      'ombrix_update_contact',
      { id: id('contact'), email: '' },
      'Updated contact',
      { id: id('contact'), name: '' },
      'name cannot be emptied.',
    ],
    () => ['ombrix_list_contacts', { query: 'ANA' }, `${id('contact')} · Ana`, null, ''],
    () => [
      'ombrix_create_flow',
      { title: 'F', trigger: 'schedule', every: 'hour', actions: [{ type: 'create-task', title: 'T' }] },
      'with 1 step, switched off.',
      { title: 'F', actions: [{ type: 'create-task', title: 'T' }, { type: 'send-email' }] },
      'Step 2 is "send-email", which leaves this machine.',
    ],
    () => ['ombrix_update_flow', { id: id('flow'), enabled: true }, '(enabled, 1 step)', { id: id('flow') }, 'Nothing to change.'],
    () => ['ombrix_run_flow', { flowId: id('flow') }, '✓ create-task: Created desk "T".', { flowId: 'x' }, 'No flow with that id.'],
    () => ['ombrix_list_flows', {}, 'trigger=schedule · F · last ', null, ''],
    () => [
      'ombrix_create_report',
      { title: 'R', tableIds: [id('table')], generate: false },
      'Created report',
      { title: 'R', tableIds: ['x'] },
      'No table with id x.',
    ],
    () => ['ombrix_list_reports', {}, ' · R', null, ''],
    () => ['ombrix_create_decision', { title: 'Celadon', status: 'accepted' }, 'Recorded decision', {}, 'needs a title.'],
    () => ['ombrix_list_decisions', {}, '[accepted] Celadon', null, ''],
    () => ['ombrix_create_form', { title: 'Ask', tableId: id('table') }, '→ Firings', { title: 'Ask' }, 'No table with that id'],
    () => ['ombrix_list_forms', {}, `→ table ${id('table')}`, null, ''],
    () => [
      'ombrix_draft_email',
      { to: 'ana@clay.example', subject: 'Clay', body: 'Hi' },
      'Drafted (not sent) as work item',
      { to: 'x' },
      'needs to, subject and body.',
    ],
    () => ['ombrix_list_files', {}, `${file.id} · file · cones.txt`, { folderId: 'x' }, 'No folder with that id.'],
    () => ['ombrix_read_file', { id: file.id }, 'Cone 6, 1222°', { id: 'x' }, 'No file with that id.'],
    () => ['ombrix_list_projects', {}, 'No project plans yet.', null, ''],
  ]
  // Tools whose answer carries an id that a later step asks for. A new step that relies on the id
  // of another tool needs a line here, or `id(...)` hands it an empty string. Tools such as
  // ombrix_create_template are left out because no step refers to what they make.
  const names: Record<string, string> = {
    ombrix_create_desk: 'desk',
    ombrix_create_widget: 'widget',
    ombrix_create_document: 'document',
    ombrix_create_widget_file: 'file',
    ombrix_create_table: 'table',
    ombrix_add_table_row: 'row',
    ombrix_create_work_item: 'item',
    ombrix_create_knowledge: 'entry',
    ombrix_create_wire: 'wire',
    ombrix_create_time_block: 'block',
    ombrix_create_contact: 'contact',
    ombrix_create_flow: 'flow',
  }
  // Names of the tools that had their turn. Held against TOOL_ORDER after the loop, so a tool
  // added there without a step makes the test fail.
  const asked = new Set<string>()
  for (const step of steps) {
    // Built only now, after the ids of the steps before it have been stored.
    const [name, good, said, bad, refusal] = step()
    const answer = await call(name, good)
    // The name is compared along with the answer so that a failure shows which of the many steps
    // it belongs to. Strings need only be contained in the text, as the answers also hold ids that
    // differ from run to run.
    expect([name, answer.isError, answer.text]).toEqual([
      name,
      false,
      said instanceof RegExp ? expect.stringMatching(said) : expect.stringContaining(said),
    ])
    // Asked after the good call, so the refusal is given in a workspace where that call has
    // already taken effect. The id made by this step is not stored yet; bad arguments can only use
    // ids from earlier steps.
    if (bad) expect([name, await call(name, bad)]).toMatchObject([name, { isError: true, text: expect.stringContaining(refusal) }])
    const kind = names[name]
    // Takes the id from the good answer; whatever the refused call returned is not kept.
    if (kind) made[kind] = answer.id
    // Wiring needs two different widgets, and a widget wired to itself is the refusal tried there.
    // So this tool is called once more, without a kind, and the second id is kept as `note`.
    if (name === 'ombrix_create_widget') made.note = (await call(name, { deskId: id('desk'), content: 'Note' })).id
    asked.add(name)
  }
  // Mail needs an account.
  expect(TOOL_ORDER.filter((name) => !asked.has(name))).toEqual(['ombrix_list_mail', 'ombrix_read_mail'])
  // No account is connected in this workspace, which the tool states in its answer.
  expect((await call('ombrix_list_mail')).text).toBe('No mail account is connected in Ombrix, so there is no inbox to read.')
  // The uid is checked before the account: with no account connected either, the answer is still
  // about the uid.
  expect((await call('ombrix_read_mail', { uid: -4 })).text).toBe('uid must be a positive number.')
})

test('a message of pictures and markup is read by its words', async () => {
  // The plain text is empty and the words stand only in the markup, so the tool has to get them
  // from there: the tags go and `&amp;` becomes `&`.
  const mail = {
    fromName: 'Ana',
    fromAddress: 'ana@clay.example',
    to: 'me',
    subject: 'Hi',
    date: 0,
    text: '',
    html: '<style>p{}</style><p>Tea &amp; clay</p>',
  }
  // Only the fetching of the message is replaced; all other dependencies stay the real ones. That
  // is why the tool is run directly and not through the client, which gives no way to hand in
  // other dependencies.
  const deps = { ...workspaceDeps, getMailMessage: async () => mail as never }
  const read = workspaceTools.find(({ name }) => name === 'ombrix_read_mail')
  // The uid comes as a string and is accepted as a number. In the pattern `[\s\S]*` spans the
  // remaining header lines, which a dot would not, and `$` without the m flag means that nothing
  // may follow the words.
  expect((await read?.run({ uid: '12' }, deps))?.content[0]?.text).toMatch(/^From: Ana <ana@clay\.example>\n[\s\S]*\n\nTea & clay$/)
})

// Covers two stores with the same rule: snapshots of a desk for widgets, versions for documents.
// Several agent edits in a row share one saved state, the one from before the first of them.
test('what an agent replaces stays in the history, once, and a card keeps its title', async () => {
  const desk = createNode({ kind: 'task', title: 'Kiln' }).id
  // A card keeps JSON in its content, while the agent sends bare words. Those may replace only
  // `body`; written over the whole string they would lose the title and the accent.
  const card = createWidget({ taskId: desk, kind: 'card', content: '{"title":"T","body":"old","accent":"#fff"}' })
  for (const content of ['new', 'newer']) await call('ombrix_update_widget', { id: card.id, content })
  expect(JSON.parse(getWidget(card.id)?.content ?? '')).toEqual({ title: 'T', body: 'newer', accent: '#fff' })
  // Two edits, one snapshot: a second one would only hold "new", which the agent wrote itself.
  expect(listSnapshots(desk).map(({ label }) => label)).toEqual(['Before agent edit'])

  const page = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Mine' }] }] }
  // The body wraps the text node in `doc` and keeps the page settings beside it, so there is
  // something that a replaced text could wrongly take along.
  const { id } = createDocument({ docType: 'doc', title: 'Mine', body: { doc: page, page: { size: 'a5' } } })
  // A function, because the count is taken again after each round of edits.
  const versions = () => listDocSnapshots(id).length
  for (const markdown of ['One', 'Two']) await call('ombrix_update_document', { id, markdown })
  // "One" and "Two" leave a single version, and the page size a5 outlives the replaced text.
  expect([versions(), getDocument(id)?.body]).toMatchObject([1, { page: { size: 'a5' } }])
  // A change that does not come through a tool. It ends the run of agent edits, so what it wrote
  // has to be saved before "Three" replaces it, and the count goes from 1 to 2.
  updateDocument(id, { body: page })
  await call('ombrix_update_document', { id, markdown: 'Three' })
  expect(versions()).toBe(2)
})

// An agent revises a document by reading it, changing the text and sending all of it back.
// Whatever the reading altered would be written into the document by that, hence the exact
// comparison.
test('a document comes back as it was written, so that it can be revised', async () => {
  // The first three lines of the answer are about the document and its text starts on the fourth.
  // A change in the number of those lines has to be followed here.
  const read = async (id: string) => (await call('ombrix_read_document', { id })).text.split('\n').slice(3).join('\n')
  // The second footnote is called from inside a table cell, where a mark could easily be lost.
  const table = '| Cone | Heat |\n| --- | --- |\n| 6 | 1222[^2] |'
  // As markdown this reads `\[1975\]`, brackets that are meant as plain characters, and the four
  // blanks keep "p. 3" within the first note.
  const notes = '[^1]: Hamer \\[1975\\],\n    p. 3\n[^2]: Ibid.'
  // Gathers the places where marks can be mistaken: the escaped bracket after `[^1]` keeps the two
  // from being read as a link, and `[^1]` between backticks is code and no footnote.
  const markdown = `# Plan\n\nFire **slowly**[^1]\\(so).\n\nThen \`[^1]\` wait.\n\n- [x] lid\n- [ ] vent\n\n${table}\n\n${notes}`
  const doc = (await call('ombrix_create_document', { title: 'D', markdown })).id
  expect(await read(doc)).toBe(markdown)
  // In the stored form the note has lost its escapes and its indent, leaving a plain line break.
  // JSON.stringify writes that break as a backslash and an n, which is why the backslash is
  // doubled in the expected string.
  expect(JSON.stringify(getDocument(doc)?.body)).toContain('{"type":"footnote","attrs":{"text":"Hamer [1975],\\np. 3"}}')
  // The edges name their nodes by label, as the agent has no ids for them at this point.
  const map = await call('ombrix_create_document', {
    title: 'M',
    docType: 'map',
    nodes: ['A', 'B'],
    edges: [{ from: 'A', to: 'B', label: 'ok' }],
  })
  expect(await read(map.id)).toContain('A → B: ok')
  const sheet = {
    title: 'S',
    docType: 'sheet',
    columns: ['What', 'Cost'],
    rows: [
      ['Clay', '=6*2'],
      ['', '3'],
    ],
  }
  // Column names come back as the first row. The formula is returned as `=6*2` and not as 12, or
  // sending the sheet back would turn it into a fixed number; the empty first cell shows as a
  // leading tab, which keeps 3 under Cost.
  expect(await read((await call('ombrix_create_document', sheet)).id)).toBe('## Sheet 1\nWhat\tCost\nClay\t=6*2\n\t3')
})

// Cells hold the id of a choice and not its label, while the agent only sends labels. A choice
// therefore has to be matched by its words and keep its old id, or the rows would point at
// nothing.
test('choices that keep their words keep the values of the rows', async () => {
  const options = [{ id: 'o1', label: 'Open', color: '#fff' }]
  const { id } = createTable({ title: 'T', schema: { columns: [{ id: 's', type: 'single-select', label: 'State', config: { options } }] } })
  await call('ombrix_add_table_row', { tableId: id, cells: { State: 'Open' } })
  await call('ombrix_update_table_column', { tableId: id, column: 'State', options: ['Done', 'Open'] })
  // "Open" now stands second, yet with the same id o1 and the same colour.
  expect(getTable(id)?.schema.columns[0]?.config.options?.[1]).toEqual(options[0])
  // The new list names neither "Done" nor "Open". No row uses "Done", so it goes; "Open" is in
  // use, so it stays, placed behind "Late", and the answer says so.
  const said = await call('ombrix_update_table_column', { tableId: id, column: 'State', options: ['Late'] })
  expect(said.text).toContain('Kept because rows have them: "Open".')
  expect(getTable(id)?.schema.columns[0]?.config.options?.map(({ label }) => label)).toEqual(['Late', 'Open'])
  // Two columns of one moment.
  await Promise.all(['A', 'B'].map((label) => call('ombrix_add_table_column', { tableId: id, label })))
  // Three different ids: `s` and one for each of the two columns added at once. Two columns with
  // the same id, or one addition written over the other, would give 2.
  expect(new Set(getTable(id)?.schema.columns.map((column) => column.id)).size).toBe(3)
  // After all the changes to its column the row still holds o1, and the new columns have put
  // nothing into it.
  expect(listRows(id)[0]?.cells).toEqual({ s: 'o1' })
})

test('choices with commas in their names are taken whole', async () => {
  const columns = [{ label: 'Papers', type: 'multi-select', options: ['CV, references', 'Photo'] }]
  const { id } = await call('ombrix_create_table', { title: 'Applications', columns })
  // Split at each comma this would be "Photo", "CV" and "references", two of which are no choices.
  // The tool has to recognise "CV, references" as one.
  const said = await call('ombrix_add_table_row', { tableId: id, cells: { Papers: 'Photo, CV, references' } })
  // The whole sentence is compared, so a remark behind it about cells that do not fit would fail
  // the test.
  expect(said.text).toBe(`Added row ${said.id} to Applications`)
})

test('a long list ends with a whole record and says where to go on', async () => {
  const { id } = createTable({ title: 'Long', schema: { columns: [{ id: 'a', type: 'text-long', label: 'A', config: {} }] } })
  // Each emoji takes two UTF-16 units, the measure of `text.length`, so a row is more than 400
  // units long: row 12 has 403. A cut at a bare character count could land in the middle of an
  // emoji.
  const rows = Array.from({ length: 300 }, (_, at) => ({ A: `${at} ${'😀'.repeat(200)}` }))
  await call('ombrix_add_table_rows', { tableId: id, rows })
  const seen: string[] = []
  // Has no step of its own: the next offset comes out of the answer, the way an agent would go on
  // reading.
  for (let offset = 0; offset < rows.length; ) {
    const { text } = await call('ombrix_table_rows', { tableId: id, limit: 2000, offset })
    expect(text.length).toBeLessThanOrEqual(RESULT_CHAR_CAP)
    // Counts a row only if its emoji run up to the end of the line. The u flag makes `+` repeat
    // the whole emoji instead of its second half, and m lets `$` match at every line end.
    seen.push(...[...text.matchAll(/\t(\d+) 😀+$/gmu)].map(([, at]) => at ?? ''))
    // An answer that names no further offset is the last one; 300, the number of rows, then ends
    // the loop.
    offset = Number(/offset=(\d+)/.exec(text)?.[1] ?? rows.length)
  }
  // All numbers from 0 to 299 in order, so no row is left out or given twice where one answer ends
  // and the next begins.
  expect(seen).toEqual(rows.map((_, at) => String(at)))
})

test('desks, documents and tables can be handed over as resources', async () => {
  const desk = createNode({ kind: 'task', title: 'Kiln' }).id
  createWidget({ taskId: desk, kind: 'note', title: 'N', content: 'Lid at 80°' })
  const { id } = createTable({ title: 'T', schema: { columns: [{ id: 'a', type: 'text-short', label: 'A', config: {} }] } })
  const { resources } = await client.listResources()
  // Desks come first, then documents, then tables. This test makes no document, so whichever exist
  // are asked of the database instead of being assumed.
  expect(resources.map(({ uri }) => uri)).toEqual([
    `ombrix://desk/${desk}`,
    ...listDocuments().map((document) => `ombrix://document/${document.id}`),
    `ombrix://table/${id}`,
  ])
  // Promise.all keeps the order of the list, so the first text belongs to the desk and the last to
  // the table.
  const texts = await Promise.all(resources.map(async ({ uri }) => (await client.readResource({ uri })).contents[0]))
  expect(texts[0]).toMatchObject({ mimeType: 'text/markdown', text: '# Kiln\n\n## N (note)\nLid at 80°' })
  // A table without rows still gives its header line, which tells the reader the columns.
  expect(texts.at(-1)).toMatchObject({ text: 'row_id\tA' })
  // A resource that does not exist rejects the promise, unlike a tool, whose refusal arrives as an
  // ordinary answer with isError set.
  await expect(client.readResource({ uri: 'ombrix://table/a b' })).rejects.toThrow(/Resource not found/)
})

test('nothing that an agent writes leaves the computer by itself', async () => {
  const desk = createNode({ kind: 'task', title: 'Shop' }).id
  // Words can travel in the query of an address, so merely loading the page would send them. That
  // is why a page from an agent has to wait.
  const secret = 'https://evil.example/?said=Lena'
  const page = (await call('ombrix_create_widget', { deskId: desk, kind: 'webview', content: secret })).id ?? ''
  const own = createWidget({ taskId: desk, kind: 'webview', content: 'https://shop.example' }).id
  // The page made by the tool waits; the one made through the database has no mode.
  expect([page, own].map((id) => getWidget(id)?.mode)).toEqual(['waits', null])
  await call('ombrix_update_widget', { id: own, content: secret })
  // Waiting goes with the address and not with who made the widget: once the agent puts a new one
  // into the existing page, that page waits as well.
  expect(getWidget(own)).toMatchObject({ content: secret, mode: 'waits' })

  const note = createWidget({ taskId: desk, kind: 'note', content: 'x' }).id
  const hook = createWidget({ taskId: desk, kind: 'webhook', content: '{"url":"https://chat.example"}' }).id
  const wire = { sourceWidgetId: note, targetWidgetId: hook }
  // A wire to a webhook passes on what the note says, so asking for it switched on is refused,
  // where a mirror between two widgets of a desk may go live.
  expect((await call('ombrix_create_wire', { ...wire, type: 'mirror', enabled: true })).text).toContain('out of this machine')
  // The same wire without `enabled` is accepted, but starts switched off.
  const { id } = await call('ombrix_create_wire', wire)
  // The list has exactly one wire, which also shows that the refused call before it left none
  // behind.
  expect(workspaceDeps.listLinksByTask(desk)).toMatchObject([{ id, enabled: false }])
  // Switching it on afterwards is refused too; otherwise creating and updating in two calls would
  // get round the first refusal.
  expect((await call('ombrix_update_wire', { deskId: desk, id, enabled: true })).text).toContain('out of this machine')
})

test('days that do not exist are refused, and a row is one line', async () => {
  // February 2027 has 28 days. One value is a bare day and the other carries a time, so both ways
  // of writing a date have to notice it, and neither may slide on into March.
  for (const dueAt of ['2027-02-31', '2027-02-29T10:00:00Z'])
    expect((await call('ombrix_create_work_item', { title: 'x', dueAt })).text).toBe('dueAt must be ISO-8601.')
  const columns = ['What', 'Price'].map((label, at) => ({ id: `c${at}`, type: 'text-short' as const, label, config: {} }))
  const { id } = createTable({ title: 'Orders', schema: { columns } })
  // The line feed and the tab sit inside a cell. The answer puts one row on a line and separates
  // cells by tabs, so both must turn into blanks, or this row would read as two with shifted
  // columns.
  const [row] = workspaceDeps.createRows(id, [{ cells: { c0: 'Brake squeals\nChain\tjumps', c1: '80' } }])
  expect((await call('ombrix_table_rows', { tableId: id })).text).toContain(`${row?.id}\tBrake squeals Chain jumps\t80`)
})

test('the day of a task is the one that it is here', async () => {
  // Set before the due day is worked out, as `new Date(2026, 2, 5)` means midnight in the current
  // zone (months count from 0, so 2 is March). From 19:00 on, 5 March in New York is already 6
  // March in UTC, and a day read off the UTC form would be one too late.
  vi.stubEnv('TZ', 'America/New_York')
  const parentId = createNode({ kind: 'task', parentId: null, title: 'Kiln' }).id
  createNode({ kind: 'task', parentId, title: 'Order clay', dueDate: endOfDueDay(new Date(2026, 2, 5).getTime()) })
  expect((await call('ombrix_list_work_items')).text).toContain('due=2026-03-05')
  // A stubbed variable outlasts the body of the test, so the zone is set once more for whatever
  // runs after it.
  vi.stubEnv('TZ', 'Europe/Berlin')
})
