import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { readZip, type ZipLimits } from './zip.ts'

const all = () => true
const text = (bytes: Uint8Array | undefined) => new TextDecoder().decode(bytes)

test('reads the wanted files, from bytes and from disk', async () => {
  const bytes = zipSync({ 'a.xml': strToU8('<a/>'), 'sub/ä.txt': strToU8('hello'), 'stored.bin': [strToU8('as it is'), { level: 0 }] })
  const found = await readZip(bytes, (name) => name !== 'a.xml')
  expect(found.ok && [...found.files].map(([name, data]) => [name, text(data)])).toEqual([
    ['sub/ä.txt', 'hello'],
    ['stored.bin', 'as it is'],
  ])
  const folder = mkdtempSync(join(tmpdir(), 'zip-'))
  writeFileSync(join(folder, 'x.zip'), bytes)
  const read = await readZip(join(folder, 'x.zip'), (name) => name === 'a.xml')
  expect(read.ok && text(read.files.get('a.xml'))).toBe('<a/>')
  rmSync(folder, { recursive: true })
})

/** The archive with the bytes at the first place of `find` (from the end, where the directory lies) replaced. */
function patch(archive: Uint8Array, find: string, offset: number, value: number[]): Uint8Array {
  const copy = Buffer.from(archive)
  const at = copy.lastIndexOf(find, undefined, 'latin1')
  copy.set(value, at + offset)
  return copy
}
const DIRECTORY = 'PK\x01\x02'
const zeros = zipSync({ 'bomb.xml': new Uint8Array(3_000_000) })
const plain = zipSync({ 'a.txt': [strToU8('some text'), { level: 0 }] })

describe('refuses', () => {
  test.each<[string, Uint8Array | string, Partial<ZipLimits>, RegExp]>([
    ['what is no archive', strToU8('%PDF-1.7 and so on'), {}, /not an archive/],
    ['an empty file', new Uint8Array(), {}, /not an archive/],
    ['half an archive', zeros.slice(0, zeros.length / 2), {}, /not an archive/],
    ['a file that is gone', '/nowhere/x.zip', {}, /not there any more/],
    ['a file that unpacks beyond the limit', zeros, { entryBytes: 2_000_000 }, /"bomb.xml" in the archive is larger than 2 MB/],
    ['many files that are too much together', zeros, { totalBytes: 2_000_000 }, /unpacked archive is larger than 2 MB/],
    ['a file that unpacks to more than it declares', patch(zeros, DIRECTORY, 24, [10, 0, 0, 0]), {}, /damaged/],
    ['too many entries', zipSync({ a: new Uint8Array(), b: new Uint8Array() }), { entries: 1 }, /holds 2 files; at most 1/],
    ['an overlong name', zipSync({ ['n'.repeat(2000)]: new Uint8Array() }), {}, /overlong name/],
    ['a name that leads out of the folder', zipSync({ '../../etc/passwd': new Uint8Array() }), {}, /damaged \(invalid relative path/],
    ['flipped bytes', patch(plain, 'some text', 0, [0x53]), {}, /"a.txt" in the archive is damaged/],
    ['a password', patch(zeros, DIRECTORY, 8, [1]), {}, /password/],
  ])('%s', async (_, archive, limits, sentence) => {
    const answer = await readZip(archive, all, limits)
    expect(answer.ok ? 'opened' : answer.error).toMatch(sentence)
  })
})

test('limits of size count only what is wanted', async () => {
  expect(await readZip(zeros, () => false, { totalBytes: 10 })).toEqual({ ok: true, files: new Map() })
})
