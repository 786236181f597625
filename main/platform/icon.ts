// The application's picture for the system's window list, drawn at the size asked for: two sheets on a rounded ground.
import { crc32, deflateSync } from 'node:zlib'

type Colour = readonly [number, number, number]
interface Sheet {
  x: number
  y: number
  width: number
  height: number
  corner: number
  colour: Colour
}

const sheets: readonly Sheet[] = [
  { x: 0.04, y: 0.04, width: 0.92, height: 0.92, corner: 0.21, colour: [124, 58, 237] },
  { x: 0.22, y: 0.24, width: 0.42, height: 0.38, corner: 0.07, colour: [205, 184, 250] },
  { x: 0.36, y: 0.4, width: 0.42, height: 0.38, corner: 0.07, colour: [255, 255, 255] },
]

export function drawIcon(side: number): Buffer {
  const rows = Buffer.alloc(side * (side * 4 + 1))
  for (let row = 0; row < side; row++) {
    for (let column = 0; column < side; column++) {
      let alpha = 0
      let colour: Colour = [0, 0, 0]
      for (const sheet of sheets) {
        const cover = coverage(sheet, (column + 0.5) / side, (row + 0.5) / side, side)
        if (!cover) continue
        const under = colour
        colour = alpha ? (sheet.colour.map((value, k) => Math.round(value * cover + (under[k] ?? 0) * (1 - cover))) as never) : sheet.colour
        alpha = Math.max(alpha, cover)
      }
      rows.set([...colour, Math.round(alpha * 255)], row * (side * 4 + 1) + 1 + column * 4)
    }
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(side, 0)
  header.writeUInt32BE(side, 4)
  header.set([8, 6], 8)
  const signature = Buffer.from('89504e470d0a1a0a', 'hex')
  return Buffer.concat([signature, chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND', Buffer.alloc(0))])
}

/** How much of the pixel lies within the sheet, 0 to 1: its distance from the rounded edge, smoothed over one pixel. */
function coverage({ x, y, width, height, corner }: Sheet, atX: number, atY: number, side: number): number {
  const dx = Math.abs(atX - x - width / 2) - width / 2 + corner
  const dy = Math.abs(atY - y - height / 2) - height / 2 + corner
  const distance = Math.hypot(Math.max(dx, 0), Math.max(dy, 0)) + Math.min(Math.max(dx, dy), 0) - corner
  return Math.min(1, Math.max(0, 0.5 - distance * side))
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length, 0)
  frame.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)])
}
