import { afterEach, expect, test, vi } from 'vitest'
import { type Argument, any, nullable, number, object, optional, string } from '../../bridge/family.ts'
import type { Caller } from '../platform/contract.ts'
import { checkArgs, guarded, isTrustedIpcSenderUrl, refuseLoadedPages, sanitiseIpcError, violationMessage } from './guard.ts'

const page = 'isolated-app://abcdef/'
afterEach(() => void vi.restoreAllMocks())

test.each([
  ['', false],
  ['no address', false],
  ['about:srcdoc', false],
  ['https://example.org/out/renderer/index.html', false],
  ['isolated-app://other/', false],
  [`${page}index.html?x=1`, true],
  ['file:///opt/app/out/renderer/index.html', true],
  ['file:///opt/app/index.html', false],
])('the page at "%s" is trusted: %s', (address, trusted) => {
  expect(isTrustedIpcSenderUrl(address, page)).toBe(trusted)
})
test('without a served address nothing but the packaged page is trusted', () => {
  expect(isTrustedIpcSenderUrl('http://localhost:5173/', '')).toBe(false)
  expect(isTrustedIpcSenderUrl('http://localhost:5173/', 'http://localhost:5173')).toBe(true)
})

const nested = (levels: number) => {
  let value: unknown = 1
  for (let k = 0; k < levels; k++) value = [value]
  return value
}
const cyclic: Record<string, unknown> = {}
cyclic.self = { cyclic }
const shared = { a: 1 }
const MiB = 2 ** 20

test.each<[string, Argument[], unknown[], string | null]>([
  ['a number for a text', [string], [5], 'parameter 1 should be a string, but got number.'],
  ['a text for a number', [number], ['5'], 'parameter 1 should be a number, but got string.'],
  ['a list for an object', [object], [[]], 'parameter 1 should be an object, but got an array.'],
  ['nothing', [string, any], ['a'], 'parameter 2 should be provided, but got nothing.'],
  ['null', [string], [null], 'parameter 1 should be a string, but got null.'],
  ['null where it may stand', [nullable(string), optional(string)], [null, null], null],
  ['a date and bytes as objects', [object, object], [new Date(0), new Uint8Array(2)], null],
  ['more than was asked for', [], [{ a: [1, 'b', true, null, undefined] }], null],
  ['one object passed twice', [any, any], [[shared, shared], shared], null],
  ['a circle', [any], [cyclic], 'parameter 1 should be a safe structured value, but got cyclic data.'],
  ['a circle beyond the contract', [], [cyclic], 'parameter 1 should be a safe structured value, but got cyclic data.'],
  [
    'a forbidden field',
    [object],
    [JSON.parse('{"__proto__":{}}')],
    'parameter 1 should be a safe structured value, but got a forbidden “__proto__” field.',
  ],
  ['a class', [object], [new Map()], 'parameter 1 should be a safe structured value, but got a non-plain object.'],
  ['no number', [number], [Number.NaN], 'parameter 1 should be a safe structured value, but got a non-finite number.'],
  ['a big integer', [any], [1n], 'parameter 1 should be a safe structured value, but got an unsupported bigint.'],
  ['no date', [any], [new Date(Number.NaN)], 'parameter 1 should be a safe structured value, but got an invalid date.'],
  ['32 levels', [any], [nested(32)], null],
  ['33 levels', [any], [nested(33)], 'parameter 1 should be a safe structured value, but got data nested more than 32 levels deep.'],
  ['the longest text', [string], ['é'.repeat(4 * MiB)], null],
  ['a longer text', [string], [`${'é'.repeat(4 * MiB)}a`], 'parameter 1 should be a safe structured value, but got an oversized string.'],
  ['many bytes', [any], [new Uint8Array(16 * MiB + 1)], 'parameter 1 should be a safe structured value, but got oversized binary data.'],
  ['a long list', [any], [Array(50_001).fill(1)], 'parameter 1 should be a safe structured value, but got an oversized array.'],
  [
    'many values in all arguments together',
    [any, any],
    [Array(50_000).fill(1), Array(50_000).fill(1)],
    `parameter 2 should be a safe structured value, but got more than ${(100_000).toLocaleString()} values.`,
  ],
])('the check of %s', (_, contract, args, sentence) => {
  const violation = checkArgs(contract, args)
  expect(violation && violationMessage('a:b', violation)).toBe(sentence && `"a:b" was called with the wrong arguments: ${sentence}`)
})

test('calls that carry bodies and files have room for them', () => {
  const sheet = { rows: Array.from({ length: 5000 }, () => Array(48).fill('')) }
  expect(checkArgs([any], [sheet])).not.toBeNull()
  expect(checkArgs([any, any, any], [sheet, nested(200), new Uint8Array(40 * MiB)], true)).toBeNull()
  expect(checkArgs([any], [nested(201)], true)).not.toBeNull()
})

test.each([
  ['Nothing to undo.', null],
  ['Read https://example.org/help for more.', null],
  ['SqliteError: SQLITE_CONSTRAINT', 'hidden'],
  ['no such TABLE: nodes', 'hidden'],
  ['cannot open /home/ann/notes', 'hidden'],
  ['cannot open C:\\Users\\ann', 'hidden'],
  ['ENOENT: nothing there', 'hidden'],
  ['at node:internal/fs', 'hidden'],
  ["Cannot read properties of undefined (reading 'trim')", 'hidden'],
  ['name?.trim is not a function', 'hidden'],
])('a failure saying "%s" reaches the page as it is, or not at all', (message, hidden) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const original = Object.assign(new Error(message), { code: 'X', path: '/home' })
  const told = sanitiseIpcError('a:b', original)
  expect(told).toEqual(new Error(hidden ? 'The "a:b" operation failed. See the application log for details.' : message))
  expect({ stack: told.stack, fields: Object.keys(told) }).toEqual({ stack: `Error: ${told.message}`, fields: [] })
  expect(log.mock.calls).toEqual(hidden ? [['[ipc] a:b failed:', original]] : [])
})

test('the caller is looked at before the arguments, and only then the handler runs', async () => {
  const handler = vi.fn((_: Caller, [id]: unknown[]) => `node ${id}`)
  const call = guarded('nodes:get', handler, { args: [string] }, page)
  const caller = (address: string, mainFrame = true) => ({ address, mainFrame }) as Caller
  await expect(call(caller('https://example.org'), [5])).rejects.toThrow('This operation is not available from the current page.')
  await expect(call(caller(page, false), ['a'])).rejects.toThrow('This operation is not available from the current page.')
  await expect(call(caller(page), [5])).rejects.toThrow('parameter 1 should be a string, but got number.')
  expect(handler).not.toHaveBeenCalled()
  await expect(call(caller(page), ['a'])).resolves.toBe('node a')
})

test('a page that was loaded before a restore can write nothing into the restored workspace', async () => {
  const call = guarded('nodes:list', () => 'done', undefined, page)
  const before = { address: page, mainFrame: true } as Caller
  expect(await call(before, [])).toBe('done')
  refuseLoadedPages()
  await expect(call(before, [])).rejects.toThrow('The workspace was replaced by a backup.')
  expect(await call({ ...before }, [])).toBe('done')
})
