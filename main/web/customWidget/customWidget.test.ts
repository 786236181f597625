import { runInNewContext } from 'node:vm'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { answerWith } from '../../ai/runtime/testing/index.ts'
import { createNode } from '../../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidget, deleteWidget } from '../../db/widgets.ts'
import { bridgeScript } from './document.ts'
import { generateCustomWidget, nameCustomWidget } from './generate.ts'
import {
  deleteCustomWidget,
  getCustomWidget,
  listCustomWidgets,
  markCustomWidgetUsed,
  mostCustomWidgetsOnADesk,
  saveCustomWidget,
} from './library.ts'
import { OMBRI_MEMBERS } from './members.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())

const cut = (text: string) => ({ content: [{ type: 'text' as const, text }], stop_reason: 'max_tokens' as const })

test('a long answer is put together before its fence goes, and a change shows the model what is there', async () => {
  const client = answerWith([cut('```html\n<p>Hel'), 'lo</p>\n```'])
  try {
    const answer = await generateCustomWidget({ spec: 'Say more', currentCode: '<p>Hi</p>', width: 50, height: 300.4 })
    expect(answer).toMatchObject({ ok: true, code: '<p>Hello</p>' })
    const [first, second] = client.bodies
    expect(first?.messages).toHaveLength(1)
    expect(JSON.stringify(first?.messages)).toMatch(/<p>Hi<\/p>.*Say more.*preserve the shape of any data/)
    expect(String(first?.system)).toContain('120 by 300 pixels')
    expect(second?.messages.map(({ role }) => role)).toEqual(['user', 'assistant', 'user'])
  } finally {
    client.end()
  }
})

test.each([
  ['Sure, which colour?', /replied with text/],
  ['```\n```', /replied with text|empty/],
  ['<p>One</p><div', /came back unfinished/],
  [cut('<p>more'), /bigger than I can finish/],
  [`<p>${'é'.repeat(400_001)}</p>`, /too large/],
  [new Error('No more paper in the machine.'), 'No more paper in the machine.'],
])('an answer that is no widget is refused', async (reply, error) => {
  const client = answerWith([reply])
  try {
    expect(await generateCustomWidget({ spec: 'A clock' })).toEqual({ ok: false, error: expect.stringMatching(error) })
  } finally {
    client.end()
  }
})

test('it has a name in any case', async () => {
  const client = answerWith(['Here: {"name":"Tip Splitter","icon":"Pay-ments"}', 'no idea'])
  try {
    const spec = 'split the bill between all of us'
    expect([await nameCustomWidget({ spec }), await nameCustomWidget({ spec })]).toEqual([
      { name: 'Tip Splitter', icon: 'widgets' },
      { name: 'split the bill between', icon: 'widgets' },
    ])
  } finally {
    client.end()
  }
})

/** What the page gives to a widget's code. */
function openBridge() {
  const window: { ombri?: { fmt: { date(value: unknown, options?: Intl.DateTimeFormatOptions): string } } } = {}
  const observer = class {
    observe() {}
  }
  const page = { window, parent: {}, document: {}, MutationObserver: observer, addEventListener() {} }
  runInNewContext(bridgeScript('{}', '[]').replace(/<\/?script>/g, ''), page)
  return window.ombri
}
test('the model is told exactly what the page has', () => {
  expect(Object.keys(OMBRI_MEMBERS)).toEqual(Object.keys(openBridge() ?? {}))
})

test('the day of a cell is that day in every zone, and a moment the one of the clock', () => {
  const usualZone = process.env.TZ
  const moment = Date.UTC(2027, 2, 28, 2)
  const shown = ['America/New_York', 'Europe/Berlin'].map((zone) => {
    process.env.TZ = zone
    const hour = { hour: 'numeric' } as const
    expect(openBridge()?.fmt.date(Date.UTC(2027, 2, 28), hour)).toBe(new Intl.DateTimeFormat(undefined, hour).format(Date.UTC(2027, 2, 28)))
    return [Date.UTC(2027, 2, 28), '2027-03-28', moment].map((value) => openBridge()?.fmt.date(value))
  })
  if (usualZone) process.env.TZ = usualZone
  else delete process.env.TZ
  const [before, day] = [27, 28].map((date) => new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' }).format(new Date(2027, 2, date)))
  expect(shown).toEqual([
    [day, day, before],
    [day, day, day],
  ])
})

test('the library keeps, changes and forgets', () => {
  expect(saveCustomWidget({ code: ' ' })).toMatchObject({ ok: false })
  const first = saveCustomWidget({ id: 'w', name: ' ', code: '<p>', width: 50.4 })
  expect(first).toMatchObject({ ok: true, widget: { id: 'w', name: 'Untitled work widget', width: 50, net: false, useCount: 0 } })
  markCustomWidgetUsed('w')
  saveCustomWidget({ id: 'w', name: 'Clock', code: '<b>', net: true })
  expect(listCustomWidgets()).toMatchObject([{ id: 'w', name: 'Clock', code: '<b>', net: true, useCount: 1 }])
  deleteCustomWidget('w')
  expect(getCustomWidget('w')).toBeNull()
})

test('the desk with the most of them is found', () => {
  expect(mostCustomWidgetsOnADesk()).toBe(0)
  const made = [1, 3].flatMap((count) => {
    const { id: taskId } = createNode({ kind: 'task', title: 'Tools' })
    return Array.from({ length: count }, () => createWidget({ taskId, kind: 'custom' }).id)
  })
  expect(mostCustomWidgetsOnADesk()).toBe(3)
  deleteWidget(made.at(-1) ?? '')
  expect(mostCustomWidgetsOnADesk()).toBe(2)
})
