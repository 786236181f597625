import { beforeEach, expect, test } from 'vitest'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { dueOnDay } from '../../../shared/workItems/due.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { detectCaptureList } from './detectList.ts'
import { type Filing, fileCapture } from './fileCapture.ts'
import { dueChoiceOf, dueTimeOf, linesLeftInNotes, proposeFromList } from './proposal.ts'

let core: FakeCore
let items: WorkItem[] = []
/** The ids with which they were asked for. */
let given: string[] = []
let refuses: string | null = null
beforeEach(() => {
  items = []
  given = []
  refuses = null
  useWorkItemStore.setState({ items: [] })
  useUndoStore.getState().clear()
  core = answerCalls({
    workItems: {
      create: (draft) => {
        if (draft.title === refuses) throw new Error('The disk is full.')
        const known = items[given.indexOf(draft.id ?? '')]
        if (known) return known
        given.push(draft.id ?? '')
        const item = { kind: 'work_item', ...draft, id: `item-${items.length}` } as unknown as WorkItem
        items.push(item)
        return item
      },
      updateFields: (id, patch) => Object.assign(items.find((item) => item.id === id) as WorkItem, patch) as WorkItem,
      setState: () => true,
      get: (id) => items.find((item) => item.id === id) ?? null,
      kindOf: () => null,
    },
  })
})

test.each<[string, string[] | null]>([
  ['- milk\n- eggs\n  - brown ones', ['milk', 'eggs', ' brown ones']],
  ['1. Call\n2) Write\nand send it', ['Call', 'Write and send it']],
  ['Shopping:\n* milk\n* eggs', ['Shopping:', 'milk', 'eggs']],
  ['milk\neggs\nbread', ['milk', 'eggs', 'bread']],
  ['milk\neggs', null],
  ['It rained. \nWe stayed in.\nIt was fine!', null],
  ['one thought', null],
])('%j is the list %j', (text, lines) => {
  expect(detectCaptureList(text)?.lines.map((line) => ' '.repeat(line.depth) + line.text) ?? null).toEqual(lines)
})

test('a due day is a day where the user is', () => {
  const friday = new Date(2026, 2, 13, 9).getTime()
  const at = (date: number) => dueOnDay(new Date(2026, 2, date).getTime())
  expect(dueTimeOf({ choice: 'week', day: '' }, friday)).toBe(at(13))
  expect(dueTimeOf({ choice: 'week', day: '' }, friday + 86_400_000)).toBe(at(20))
  expect(dueTimeOf({ choice: 'date', day: '0002-03-20' }, friday)).toBeNull()
  expect(dueChoiceOf(new Date(2026, 2, 20, 23, 59).toISOString(), friday)).toEqual({ choice: 'date', day: '2026-03-20' })
  expect(dueChoiceOf(at(14), friday).choice).toBe('tomorrow')
  const halfPastTwo = new Date(2026, 2, 14, 14, 30).toISOString()
  expect(dueTimeOf(dueChoiceOf(halfPastTwo, friday), friday)).toBe(halfPastTwo)
})

test('lines that become no item of their own are counted', () => {
  const secondaries = ['call Bo', 'buy milk'].map((text) => ({ text, title: text, intentClass: 'to_do', dueAt: null, checked: true }))
  const text = '1. Fix the bike\n2. call Bo and then buy milk\n\n3. the red one\n4. its bell'
  expect(linesLeftInNotes(text, { ...filing({}).proposal, secondaries })).toBe(2)
})

const filing = (part: Partial<Filing>): Filing => ({
  proposal: { picked: 'to_do', confidence: 0.9, title: 'Call Dana', notes: '', secondaries: [] },
  text: 'remind me to call dana',
  notes: '',
  editedNotes: null,
  isCleaned: false,
  asTyped: false,
  dueAt: null,
  urgency: 'normal',
  tags: [],
  mentions: [],
  parentId: 'desk',
  source: null,
  ...part,
})

test('a list becomes grouped items in one step, and trying again after a failure files nothing twice', async () => {
  const notes = '- Plan the day\n- Print cards\n  - buy paper\n- Leave out'
  const proposal = proposeFromList('From a note', notes, 'to_review')
  if (!proposal) throw new Error('no list')
  const secondaries = proposal.secondaries.map((one) => ({ ...one, checked: one.title !== 'Leave out' }))
  const made = new Map<number, string>()
  const wanted = filing({
    proposal: { ...proposal, secondaries },
    text: 'From a note',
    notes,
    source: { sourceType: 'widget', sourceRef: 'w' },
  })
  refuses = 'buy paper'
  await expect(fileCapture(wanted, made)).rejects.toThrow('The disk is full.')
  refuses = null
  expect(await fileCapture(wanted, made)).toEqual({ label: 'Filed to Review — “Plan the day” · +2 more', count: 3, primaryId: 'item-0' })
  expect(items.map(({ title, groupId, parentId, sourceRef }) => [title, groupId, parentId, sourceRef])).toEqual([
    ['Plan the day', undefined, 'desk', 'w'],
    ['Print cards', undefined, 'desk', 'w'],
    ['buy paper', 'item-1', 'desk', 'w'],
  ])
  await useUndoStore.getState().undo()
  expect(core.argsOf('workItems:setState').map(([id, state]) => [id, state])).toEqual(items.map(({ id }) => [id, 'dismissed']))
})

test('a list that the end of the program cut off is filed once; the same words later are new items', async () => {
  const notes = '- Plan the day\n- Print cards'
  const proposal = proposeFromList('From a note', notes, 'to_review')
  if (!proposal) throw new Error('no list')
  const wanted = filing({ proposal, text: 'From a note', notes })
  refuses = 'Print cards'
  await expect(fileCapture(wanted, new Map())).rejects.toThrow()
  refuses = null
  // Nothing else is left of the first try.
  await fileCapture(wanted, new Map())
  expect(items.map(({ title }) => title)).toEqual(['Plan the day', 'Print cards'])
  await fileCapture(wanted, new Map())
  expect(items).toHaveLength(4)
})

test.each<[string, Partial<WorkItem> | null]>([
  ['finished', { workItemState: 'completed' }],
  ['deleted', null],
])('what was %s after its filing was cut off comes anew with the same words', async (_, since) => {
  const refuse = () => {
    throw new Error('The line broke.')
  }
  core.answer({ workItems: { create: refuse } })
  await expect(fileCapture(filing({}), new Map())).rejects.toThrow()
  core.answer({ workItems: { create: (draft) => draft as WorkItem, get: () => since as WorkItem, kindOf: () => 'work_item' } })
  await fileCapture(filing({}), new Map())
  expect(new Set(core.argsOf('workItems:create').map(([draft]) => (draft as WorkItem).id)).size).toBe(2)
})

test.each<[string, Partial<Filing>, string, string | null]>([
  ['understood', {}, 'Call Dana', 'remind me to call dana'],
  ['but for their capitals', { text: 'call dana' }, 'Call Dana', null],
  ['as typed', { asTyped: true }, 'remind me to call dana', null],
  ['as typed, too long', { asTyped: true, text: 'x'.repeat(121) }, `${'x'.repeat(117)}…`, 'x'.repeat(121)],
  [
    'as typed, too long, with notes',
    { asTyped: true, text: 'x'.repeat(121), notes: 'By post' },
    `${'x'.repeat(117)}…`,
    `${'x'.repeat(121)}\n\nBy post`,
  ],
  [
    'of a title that grew too long',
    { text: 'y', proposal: { ...filing({}).proposal, title: 'x'.repeat(121) } },
    `${'x'.repeat(117)}…`,
    `${'x'.repeat(121)}\n\ny`,
  ],
  ['tidied', { isCleaned: true }, 'Call Dana', null],
  ['with own notes', { editedNotes: 'Her new number' }, 'Call Dana', 'Her new number\n\nremind me to call dana'],
])('words %s', async (_, part, title, notes) => {
  await fileCapture(filing(part), new Map())
  expect(items[0]).toMatchObject({ title, notes })
})
