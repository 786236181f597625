import { expect, test } from 'vitest'
import { sanitiseBrowserAction } from './actions.ts'
import { findingsDigest, mergeFindings, noFindings, normalizeFindings } from './findings.ts'

const page = { knownIndices: new Set([7]), coordinateMode: false }
const picture = { knownIndices: new Set<number>(), coordinateMode: true }

test.each([
  [{ kind: 'click', elementIndex: 7.9, extra: 1 }, page, { kind: 'click', elementIndex: 7 }],
  [{ kind: 'click', elementIndex: '7' }, page, null],
  [{ kind: 'click', elementIndex: 8 }, page, null],
  [{ kind: 'click', elementIndex: 7 }, picture, null],
  [{ kind: 'type', elementIndex: 7, text: 'a', replace: 'yes' }, page, { kind: 'type', elementIndex: 7, text: 'a', replace: false }],
  [{ kind: 'type', elementIndex: 7, text: '' }, page, null],
  [{ kind: 'type_text', text: 'a' }, page, null],
  [{ kind: 'click_at', x: 1, y: -1 }, picture, null],
  [{ kind: 'click_at', x: 1, y: 2 }, picture, { kind: 'click_at', x: 1, y: 2 }],
  [{ kind: 'open_url', url: ' JavaScript:alert(1)' }, page, null],
  [{ kind: 'open_url', url: 'file:///etc/passwd' }, page, null],
  [{ kind: 'wait', ms: 60_000 }, page, { kind: 'wait', ms: 5000 }],
  [{ kind: 'wait', ms: -50 }, page, { kind: 'wait', ms: 0 }],
  [{ kind: 'press_key', key: 'F5' }, page, null],
  [{ kind: 'constructor' }, page, null],
  ['click', page, null],
])('the step %j', (raw, round, action) => expect(sanitiseBrowserAction(raw, round)).toEqual(action))

test('findings grow by what is new, whatever a model calls its fields', () => {
  const first = normalizeFindings(
    JSON.parse('{"fields":["shop"],"records":[{"shop":" Kiln\\n Co ","__proto__":"x","open":true},7],"answer":"One"}'),
  )
  expect(first.fields).toEqual(['shop', '__proto__', 'open'])
  expect(Object.entries(first.records[0] ?? {})).toEqual([
    ['shop', 'Kiln Co'],
    ['__proto__', 'x'],
    ['open', 'yes'],
  ])
  const second = normalizeFindings({ records: [{ shop: 'KILN CO', price: 4 }, { shop: 'Clay' }], answer: ' ' })
  const both = mergeFindings(first, second)
  expect(both.answer).toBe('One')
  expect(findingsDigest(both)).toBe(
    'ANSWER SO FAR: One\nRECORDS SO FAR (2):\n  1. shop=KILN CO | __proto__=x | open=yes | price=4\n  2. shop=Clay',
  )
  expect(findingsDigest(noFindings())).toBe('NOTHING RECORDED YET.')
  const many = normalizeFindings({ records: Array.from({ length: 300 }, (_, at) => ({ name: `${at} ${'long '.repeat(90)}` })) })
  expect(many.records).toHaveLength(200)
  expect(findingsDigest(many)).toMatch(/…\(truncated\)$/)
})
