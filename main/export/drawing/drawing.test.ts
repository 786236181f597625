import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { crc32, pngWithDpi } from './dpi.ts'
import { perArtboardPaths } from './files.ts'

test('a PNG tells its resolution, once', () => {
  const chunk = (kind: string, data: Uint8Array) => {
    const body = Buffer.concat([Buffer.from(kind, 'latin1'), data])
    const [size, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
    size.writeUInt32BE(data.length)
    sum.writeUInt32BE(crc32(body))
    return Buffer.concat([size, body, sum])
  }
  const head = Buffer.from('0000000100000001080000000000', 'hex').subarray(0, 13)
  const png = Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', head),
    chunk('IDAT', deflateSync(Buffer.alloc(2))),
    chunk('IEND', Buffer.alloc(0)),
  ])
  const told = (bytes: Uint8Array) => {
    const text = Buffer.from(bytes).toString('latin1')
    return text
      .split('pHYs')
      .slice(1)
      .map((rest) => Buffer.from(rest, 'latin1').readUInt32BE(0))
  }
  expect(told(pngWithDpi(png, 72))).toEqual([2835])
  expect(told(pngWithDpi(pngWithDpi(png, 72), 300))).toEqual([11811])
  expect(pngWithDpi(png, undefined)).toBe(png)
  const torn = png.subarray(0, -5)
  expect(pngWithDpi(torn, 72)).toBe(torn)
})

test('every artboard has a file of its own', () => {
  const names = ['Front', 'front', 'A/B', ' '].map((name) => ({ name }))
  expect(perArtboardPaths('/x.y/art.png', names)).toEqual([
    '/x.y/art - Front.png',
    '/x.y/art - front (2).png',
    '/x.y/art - A-B.png',
    '/x.y/art - Artboard 4.png',
  ])
})
