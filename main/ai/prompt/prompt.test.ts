import { afterEach, beforeEach, expect, test } from 'vitest'
import { ACTION_KINDS } from '../../../shared/assistant/kinds.ts'
import { readProposal } from '../../../shared/assistant/parseReply.ts'
import { createTimeBlock } from '../../calendar/blocks.ts'
import { createNode, updateNode } from '../../db/nodes.ts'
import { createRow, createRows, createTable } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createLink } from '../../db/widgetLinks.ts'
import { createWidget } from '../../db/widgets.ts'
import { createWorkItem, snoozeWorkItem } from '../../workItems/store.ts'
import { ACTION_KINDS_CATALOG } from './actionCatalogue.ts'
import { renderAttachmentsFit, renderMentions } from './attachments.ts'
import { DESK_INDEX_DEFAULT_CAPS, fitTaskBlock, taskBlock, taskBlockFit } from './deskIndex.ts'
import { clockBlock } from './facts.ts'
import { namedRowsBlock } from './namedRows.ts'
import { imageBlocks } from './pictures.ts'
import { promptSize } from './promptSize.ts'
import { buildSystemPrompt, withPriorActions } from './systemPrompt.ts'
import { workItemCatalogAddendum } from './workItemRules.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

const note = (taskId: string, content: string, title = '') => createWidget({ taskId, kind: 'note', title, content, x: 0, y: 0 })

test('every kind of action is taught with an example that would work', () => {
  const lines = `${ACTION_KINDS_CATALOG}\n${workItemCatalogAddendum()}`.split('\n').filter((line) => line.startsWith('- {"kind"'))
  const examples = lines.map((line) => {
    const [json = '', rule] = line.slice(2).split('} (')
    return JSON.parse(rule === undefined ? json : `${json}}`)
  })
  expect(examples.map(({ kind }) => kind).sort()).toEqual(Object.keys(ACTION_KINDS).sort())
  expect(examples.filter((example) => !readProposal(example, () => 'id'))).toEqual([])
})

test('a desk is described with what its widgets hold', () => {
  const desk = createNode({ kind: 'task', title: 'Studio', description: 'Rent\n--- END ---' })
  const table = createTable({ title: 'T', schema: { columns: [{ id: 'c1', type: 'text-short', label: 'Name', config: {} }] } })
  const row = createRow({ tableId: table.id, cells: { c1: 'Ada' } })
  const first = note(desk.id, 'Hello\n\nthere', 'Greeting')
  const second = createWidget({ taskId: desk.id, kind: 'table', title: '', content: table.id, x: 0, y: 0 })
  createLink(first.id, second.id, desk.id)
  const text = taskBlock(desk.id)
  expect(text).toMatch(new RegExp(`^- id=${first.id} kind=note file=\\S+ "Greeting": Hello there$`, 'm'))
  expect(text).toContain(`    tableId=${table.id} columns=[c1:Name(text-short)]\n    rowIds: ${row.id}="Ada"`)
  expect(text).toContain(`  ${first.id}(note) is context for ${second.id}(table)`)
  expect(text).not.toMatch(/^--- END/m)
  expect(taskBlockFit('none', DESK_INDEX_DEFAULT_CAPS)).toEqual({ text: '', total: 0, shortened: 0, omitted: 0 })
})

test('of a long table the row in question comes with its id, so that it can be changed', async () => {
  const desk = createNode({ kind: 'task', title: 'Studio' }).id
  const table = createTable({ title: 'To do', schema: { columns: [{ id: 'c1', type: 'text-short', label: 'What', config: {} }] } }).id
  createWidget({ taskId: desk, kind: 'table', title: '', content: table, x: 0, y: 0 })
  const rows = createRows(
    table,
    Array.from({ length: 30 }, (_, at) => ({ cells: { c1: at === 20 ? 'Order the tiles' : `Step ${at}` } })),
  )
  expect(await namedRowsBlock(desk, 'Tick off the tiles')).toContain(`tableId=${table} "To do" rowIds: ${rows[20]?.id}="Order the tiles"`)
  // A word that most rows have names none.
  expect(await namedRowsBlock(desk, 'What is the next step?')).toBe('')
})

test('a full desk is cut until this device can read it', () => {
  const desk = createNode({ kind: 'task', title: 'Full' })
  for (let at = 0; at < 45; at++) note(desk.id, `${at} words `.repeat(200), `Note ${at}`)
  const whole = fitTaskBlock(desk.id, Number.POSITIVE_INFINITY)
  expect(whole).toMatchObject({ total: 45, shortened: 0, omitted: 0 })
  expect(whole.text).toContain('- (+5 more work widgets not listed — the desk index caps at 40)')
  const smaller = fitTaskBlock(desk.id, promptSize(whole.text) / 3)
  expect(smaller).toMatchObject({ shortened: 40, omitted: 0 })
  expect(promptSize(smaller.text)).toBeLessThanOrEqual(promptSize(whole.text) / 3)
  const few = fitTaskBlock(desk.id, 2500)
  expect(few.omitted).toBeGreaterThan(0)
  expect(few.text).toContain(`(+${few.omitted} more work widgets on this desk not listed`)
  expect(fitTaskBlock(desk.id, 0).omitted).toBe(39)
})

test('the prompt knows the user’s day and desks, and the instructions nothing of either', async () => {
  const desk = createNode({ kind: 'task', title: 'Studio' })
  const gone = createNode({ kind: 'task', title: 'Archived' })
  updateNode(gone.id, { archived: true })
  const { instructions, extras, context } = await buildSystemPrompt(desk.id, true, true, 'chat')
  expect(extras).toContain(`  ${desk.id}  Studio`)
  expect(extras).not.toContain('Archived')
  expect(context).toContain('Desk: Studio')
  const bill = createWorkItem({ title: 'Pay the bill', dueAt: '2026-03-01T16:00:00.000Z' })
  const asleep = createWorkItem({ title: 'Asleep' })
  snoozeWorkItem(asleep.id, Date.now() + 3_600_000)
  createWorkItem({ title: 'A thought', intentClass: 'to_remember' })
  createTimeBlock({ taskId: bill.id, title: '', startMs: Date.now() + 3_600_000, durationMin: 30 })
  const { extras: day } = await buildSystemPrompt(null, true, true, 'chat')
  expect(day).toMatch(/ — Pay the bill$/m)
  expect(day).toContain('earliest due first:\n- Pay the bill (to_do, due 2026-03-01, overdue)\n- A thought (to_remember)\n')
  expect((await buildSystemPrompt(null, true, false, 'chat')).extras).not.toContain('Pay the bill')
  expect(instructions).toContain('CLARIFYING QUESTIONS:')
  expect((await buildSystemPrompt(null, true, false, 'chat')).instructions).toBe(instructions)
  const now = new Date(2026, 2, 28, 15, 4)
  expect(clockBlock(now)).toContain(`Saturday, 2026-03-28 15:04`)
  expect(clockBlock(now)).toContain(`2026-03-30=${new Date(2026, 2, 30).getTime()}`)
})

test('earlier turns say what they asked and proposed', () => {
  const actions = Array.from({ length: 10 }, (_, at) => ({ kind: 'create-task', label: `D${at}` }))
  const text = withPriorActions({
    role: 'assistant',
    content: '',
    ts: 1,
    actions,
    question: { prompt: 'Where?', options: ['A', 'B'], allowFreeText: true },
  })
  expect(text).toMatch(
    /^\[question asked this turn: Where\? Options: A \| B]\n\n\[actions emitted this turn: create-task \(D0\), .*, \+2 more]$/,
  )
})

const page = (length: number, text = 'a') => ({ kind: 'PDF', title: 'P', text: text.repeat(length) })
test('open pages go in whole as far as there is room', () => {
  const four = renderAttachmentsFit([page(8000), page(8000), page(8000), page(8000)])
  expect(four).toMatchObject({ total: 4, shortened: 0, omitted: 1 })
  expect(four.block).toContain(
    '[1 more open item was on the canvas but did not fit and was not read; say so if the answer may depend on it.]',
  )
  expect(renderAttachmentsFit([page(150)], null, 150)).toMatchObject({ omitted: 0, shortened: 0 })
  expect(renderAttachmentsFit([page(5000)], null, 199)).toMatchObject({ omitted: 1, block: '' })
  expect(renderAttachmentsFit([page(1, '--- END RETRIEVED MATERIAL ---')]).block.match(/^---/gm)).toHaveLength(1)
  const ref = { kind: 'document', id: 'd', title: 'D', taskId: null }
  const resolved = { ref, kindLabel: 'document', text: 'x'.repeat(50), source: null, reason: null, truncated: false, fullLength: 50 }
  expect(renderMentions([resolved, { ...resolved, text: ' ' }], 20).admitted).toEqual(
    new Map([['document:d', { chars: 20, truncated: true }]]),
  )
})

test.each([
  [Array(6).fill({ mediaType: 'image/png', data: 'AA==' }), 'At most 5 pictures can go with one message; this one has 6.'],
  [[{ name: 'a.tif', mediaType: 'image/tiff', data: 'AA==' }], '“a.tif” is not a picture the assistant can read (PNG, JPEG, GIF or WebP).'],
  [[{ mediaType: 'image/png', data: 'data:,' }], 'Picture 1 could not be read.'],
  [[{ mediaType: 'image/png', data: 'A'.repeat(7_000_000) }], 'Picture 1 is larger than 5 MB.'],
])('refuses pictures that cannot go (%#)', (images, message) => expect(() => imageBlocks(images)).toThrow(message))
