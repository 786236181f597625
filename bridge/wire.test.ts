import { expect, test } from 'vitest'
import { pack, unpack } from './wire.ts'

const cyclic: Record<string, unknown> = { name: 'ring' }
cyclic.self = cyclic
const shared = { a: 1 }

test.each<[string, unknown]>([
  ['plain records', { id: 'x', list: [1, 'two', null, true], nested: { deep: [{}] } }],
  ['absent is not null', [undefined, null, { empty: null }]],
  ['numbers outside JSON', [Number.NaN, Number.POSITIVE_INFINITY, -0, 12n]],
  ['dates, also invalid ones', [new Date(5), new Date(Number.NaN)]],
  ['maps, sets, patterns', [new Map<unknown, unknown>([[{ k: 1 }, new Set([1n])]]), /a+/giu]],
  [
    'bytes and typed numbers',
    { bytes: new Uint8Array([1, 2, 3]), numbers: [new Float64Array([0.5, -1]), new Int16Array(0)], text: 'é 漢 🙂' },
  ],
  ['a field named like our mark', { $: 'date', v: [undefined] }],
  ['half a pair of surrogates', '\ud83d'],
  ['a ring', cyclic],
  ['one thing twice', [shared, shared, new Date(1)]],
])('%s', (_name, value) => {
  expect(unpack(pack(value))).toStrictEqual(value)
})

test('a forbidden field stays visible to the guard, and bytes show nothing beyond themselves', () => {
  const sent = JSON.parse('{"__proto__": {"admin": true}, "at": 1}')
  expect(Object.keys(unpack(pack([sent, undefined])) as object)).toEqual(['0', '1'])
  expect(Object.keys((unpack(pack([sent, undefined])) as object[])[0] ?? {})).toEqual(['__proto__', 'at'])
  const [part] = unpack(pack([new Uint8Array([9, 1, 2, 9]).subarray(1, 3), new Uint8Array(50)])) as [Uint8Array]
  expect(part.buffer.byteLength).toBe(2)
  expect(() => pack({ run: () => 1 })).toThrow('A function cannot be sent.')
})
