import { afterEach, beforeEach, expect, it } from 'vitest'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { readAppClipboard, readDrawClipboard, writeDrawClipboard } from './appClipboard.ts'
import { parseWebCustomData } from './customData.ts'

let stand: StandIn
beforeEach(() => {
  stand = createStandInPlatform()
  setPlatform(stand)
})
afterEach(() => setPlatform(null))

function packed(pairs: readonly (readonly [string, string])[], more = 0): Buffer {
  const text = (words: string) => {
    const size = Buffer.alloc(4)
    size.writeUInt32LE(words.length)
    const data = Buffer.from(words, 'utf16le')
    return Buffer.concat([size, data, Buffer.alloc((4 - (data.length % 4)) % 4)])
  }
  const count = Buffer.alloc(4)
  count.writeUInt32LE(pairs.length + more)
  const inside = Buffer.concat([count, ...pairs.flatMap(([type, data]) => [text(type), text(data)])])
  const size = Buffer.alloc(4)
  size.writeUInt32LE(inside.length)
  return Buffer.concat([size, inside])
}
const forms = (given: Readonly<Record<string, string | Buffer>>) =>
  stand.clipboardForms.push(...Object.entries(given).map(([type, data]) => ({ type, bytes: Buffer.from(data as string) })))

it('reads the packed forms of a browser as far as they go', () => {
  const pairs = [
    ['application/x-ombrix-cells', 'abc'],
    ['text/other', 'é'],
  ] as const
  expect(parseWebCustomData(packed(pairs, 1))).toEqual(Object.fromEntries(pairs))
  expect(parseWebCustomData(packed(pairs).subarray(0, 70))).toEqual({})
  expect(parseWebCustomData(Buffer.alloc(7))).toEqual({})
})

it('gathers what the window needs for a paste, and nothing of other makers', async () => {
  const own = packed([
    ['application/x-ombrix-cells', '{}'],
    ['application/x-other', 'x'],
  ])
  forms({ 'text/plain': 'words', 'text/html': '<b>words</b>', 'chromium/x-web-custom-data': own, 'image/png': 'no picture' })
  expect(await readAppClipboard()).toEqual({ text: 'words', html: '<b>words</b>', custom: { 'application/x-ombrix-cells': '{}' } })
})

it('a copied drawing comes back, and half of one is refused', async () => {
  expect(await writeDrawClipboard({ svg: '<svg/>' })).toEqual({ ok: false, error: 'Nothing to copy.' })
  expect(await writeDrawClipboard({ json: '{"kind":1}', svg: '<svg/>', png: 'data:image/png;base64,AAAA' })).toEqual({ ok: true })
  expect(await readDrawClipboard()).toEqual({ native: '{"kind":1}', svg: '<svg/>' })
})
