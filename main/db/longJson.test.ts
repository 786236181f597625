import fc from 'fast-check'
import { expect, test } from 'vitest'
import { isLongJson, pickFromJson } from './longJson.ts'

const bytesOf = (text: string) => new TextEncoder().encode(text)
function isJson(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}
function pick(text: string, picked: Parameters<typeof pickFromJson>[1]): unknown {
  const steps = pickFromJson(bytesOf(text), picked)
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

test('takes the same texts as the parser', async () => {
  const signs = fc.constantFrom(
    '',
    ' ',
    '"',
    '\\',
    '\\u00e9',
    '\\u00',
    '{',
    '}',
    '[',
    ']',
    ',',
    ':',
    '0',
    '-',
    '1e5',
    '.5',
    'null',
    'tru',
    '\n',
    'é',
  )
  const spoilt = fc
    .tuple(fc.json(), fc.nat(), fc.nat(3), signs)
    .map(([text, at, length, sign]) => text.slice(0, at % (text.length + 1)) + sign + text.slice((at % (text.length + 1)) + length))
  await fc.assert(
    fc.asyncProperty(fc.oneof(fc.json(), spoilt), async (text) => {
      expect(await isLongJson(bytesOf(text)), text).toBe(isJson(text))
    }),
    { numRuns: 2000 },
  )
  expect(await isLongJson(Uint8Array.of(0x22, 0xff, 0x22))).toBe(false)
})

test('picks fields and the first items, and leaves out what is no text for people', () => {
  const rows = Array.from({ length: 9 }, (_, row) => [`r${row}`, 'x, "]'])
  const tab = { id: 'a', looks: { a: [1, { rows }] }, name: 'Tab', rows, last: true }
  const body = { version: 2, sheets: [tab, { name: 'Zweites, für später', rows: [] }], rows: [['old']] }
  const picked = { fields: new Set(['sheets', 'rows']), items: { rows: 2 } }
  expect(pick(JSON.stringify(body), picked)).toEqual({
    version: 2,
    sheets: [
      { id: 'a', looks: 0, name: 'Tab', rows: rows.slice(0, 2), last: true },
      { name: 'Zweites, für später', rows: [] },
    ],
    rows: [['old']],
  })
  const [picture, note] = [`data:image/png;base64,${'A'.repeat(300_000)}`, 'a long letter '.repeat(20_000)]
  expect(pick(JSON.stringify([{ src: picture, text: 'é' }, note]), {})).toEqual([{ src: '', text: 'é' }, note])
  expect(pick('{"a":[1,', {})).toBeUndefined()
  expect(pick(JSON.stringify(body), {})).toEqual(body)
})

test('ends a text of which there is too much', () => {
  const items = Array.from({ length: 60_000 }, (_, at) => ({ text: `Paragraph number ${at} of a very long book` }))
  const found = pick(JSON.stringify({ doc: { content: items } }), {}) as { doc: { content: object[] } }
  expect(found.doc.content.length).toBeGreaterThan(10_000)
  expect(found.doc.content).toEqual(items.slice(0, found.doc.content.length))
})
