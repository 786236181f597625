import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { unpack } from './unpack.ts'

const nested = (depth: number, more = '') => `<?xml version="1.0"?>${'<a>'.repeat(depth)}${more}${'</a>'.repeat(depth)}`

test('markup that nests without end is refused before anybody reads it', () => {
  const read = (markup: string) => unpack(zipSync({ 'document.xml': strToU8(markup) }), () => true)
  expect(() => read(nested(100_000))).toThrow('nested too deeply')
  expect(Object.keys(read(nested(100, '<b/><!-- <a> -->'.repeat(6000))))).toEqual(['document.xml'])
})
