import { expect, test } from 'vitest'
import { describeCustomWidgetAction, validateCustomWidgetAction } from './actions.ts'
import { composeWidgetBrief, composeWidgetChangeBrief } from './brief.ts'
import { importCustomWidgetContent, keepOwnPermissions, parseCustomWidgetContent, withVersion } from './content.ts'
import { parseWidgetFrameMessage } from './messages.ts'
import { NO_ANSWERS } from './questions.ts'

test.each([
  [
    { type: 'state', payload: { a: 1 } },
    { type: 'state', payload: { a: 1 } },
  ],
  [{ type: 'state', payload: [1] }, null],
  [{ type: 'title', payload: ' ' }, null],
  [
    { type: 'height', payload: '5000.4' },
    { type: 'height', payload: 4000 },
  ],
  [{ type: 'natural-height', payload: 0 }, null],
  [{ type: 'act', payload: { id: 'a'.repeat(65), action: {} } }, null],
  [{ type: 'open', payload: 1 }, null],
  [{ __ombri: '1', type: 'ready', payload: 1 }, null],
])('of %j the host hears %j', (message, heard) => {
  expect(parseWidgetFrameMessage({ __ombri: 1, ...message })).toEqual(heard)
})

const scope = { tableIds: ['t'], taskIds: ['d'], deskId: 'd', acts: true }
const hour = { kind: 'schedule-event', title: 'Glaze', startMs: 5 }
test.each([
  [[], 'An action must be an object.'],
  [{ kind: 'delete-desk' }, /^"delete-desk" is not something a work widget can do. Allowed: add-table-row, /],
  [{ kind: 'add-table-row', tableId: 'other', cells: { a: 'x' } }, /Draw a wire from that table/],
  [
    { kind: 'add-table-row', tableId: 't', cells: { '': 'x', [`${'k'.repeat(201)}`]: 'x', a: {}, b: Number.NaN } },
    'That action needs at least one cell to write.',
  ],
  [{ kind: 'update-task', taskId: 'other', status: 'done' }, /wired into it or @ mentioned/],
  [{ ...hour, durationMinutes: 1441 }, /between 1 minute and a day/],
  [{ kind: 'open-url', url: 'javascript:alert(1)' }, 'Only http and https links can be opened.'],
])('%j is refused', (action, reason) => {
  expect(validateCustomWidgetAction(action, scope)).toEqual({ ok: false, reason: expect.stringMatching(reason) })
})

test('what may change something is asked about unless that was allowed; the rest never is', () => {
  const check = (action: object, acts: boolean) => validateCustomWidgetAction(action, { ...scope, acts })
  const row = { kind: 'add-table-row', tableId: ' t ', cells: { a: ' ', b: 'Blue ash', c: 2 }, more: 1 }
  const known = { kind: 'add-table-row' as const, tableId: 't', cells: { a: ' ', b: 'Blue ash', c: 2 } }
  expect([check(row, false), check(row, true)]).toEqual([
    { ok: true, needsApproval: true, action: known },
    { ok: true, needsApproval: false, action: known },
  ])
  expect(describeCustomWidgetAction(known)).toBe('Add a row: “Blue ash”')
  expect(check({ ...hour, durationMinutes: 90.4 }, true)).toMatchObject({ action: { durationMinutes: 90 } })
  expect(check({ kind: 'open-url', url: `https://a.test/${'x'.repeat(3000)}` }, false)).toMatchObject({ ok: true, needsApproval: false })
  expect(check({ kind: 'compose-mail', body: 'Hi', to: ['a@b.test', 'nobody'] }, false)).toMatchObject({
    needsApproval: false,
    action: { to: ['a@b.test'], subject: '(no subject)' },
  })
})

test('a stranger’s tool may neither act nor reach the internet, and a partner’s permission is theirs alone', () => {
  const content = JSON.stringify({ code: '<p>', state: { a: 1 }, net: true, acts: true, savedId: 's' })
  expect(parseCustomWidgetContent(importCustomWidgetContent(content))).toEqual({
    code: '<p>',
    spec: '',
    state: { a: 1 },
    net: false,
    acts: false,
    history: [],
  })
  const own = JSON.stringify({ code: '<p>', acts: true })
  const permissions = (theirs: string, ours: string | null) => {
    const { net, acts } = parseCustomWidgetContent(keepOwnPermissions(theirs, ours))
    return [net, acts]
  }
  expect([permissions(content, null), permissions(content, own), permissions(content.replace('<p>', '<b>'), own)]).toEqual([
    [false, false],
    [false, true],
    [false, false],
  ])
})

test('five earlier versions are kept, as far as they have room', () => {
  const version = (code: string) => ({ code, spec: '', at: 1 })
  const old = ['a', 'b', 'c', 'd', 'e'].map(version)
  expect(withVersion(old, version('new')).map(({ code }) => code)).toEqual(['new', 'a', 'b', 'c', 'd'])
  expect(withVersion([version('x'.repeat(2 ** 21))], version('new'))).toEqual([version('new')])
})

test('the answers become a brief that keeps mentions whole', () => {
  const mention = '@[Opening Hours](ombrix://widget/W1?desk=D1)'
  const answers = {
    choices: { kind: ['tracker'], holds: ['nothing'], look: ['figure'], reads: ['none'], acts: ['rows', 'links'] },
    other: { reads: `My ${mention}` },
  }
  const lines = composeWidgetBrief(answers, { width: 359.6, height: 240.2 }).split('\n')
  expect(lines.slice(0, 3)).toEqual([
    'WHAT IT IS: a tracker.',
    'IT KEEPS: nothing — it works from what is given each time.',
    'AT A GLANCE IT READS AS: one large figure.',
  ])
  expect(lines[3]).toContain(`IT READS: my ${mention}, through ombri.getInputs()`)
  expect(lines[4]).toContain('{kind:"add-table-row", tableId, cells} or {kind:"open-url", url}. tableId')
  expect(lines[5]).toContain('360×240')
  const next = { ...answers, choices: { ...answers.choices, look: ['list'] } }
  expect(composeWidgetChangeBrief(answers, next, {}).match(/^- .*$/gm)).toEqual([
    '- What should you see at a glance? was One large figure → now A short list',
  ])
  expect(composeWidgetChangeBrief(NO_ANSWERS, NO_ANSWERS, {})).toMatch(/^REBUILD THE EXISTING WIDGET/)
})
