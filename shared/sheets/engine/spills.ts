// Where the results of array formulas cover the cells around them.
import { cellKey } from '../address.ts'
import type { Sheet } from '../body.ts'
import { displayText } from '../values.ts'
import type { Block } from './blocks.ts'

export interface Anchor {
  r: number
  c: number
  block: Block
}
interface Region extends Anchor {
  blocked: boolean
}

const BUCKET = 6

function isBlocked({ r, c, block }: Anchor, sheet: Sheet): boolean {
  const bottom = Math.min(block.height, sheet.rows.length - r)
  for (let i = 0; i < bottom; i++) {
    const row = sheet.rows[r + i] ?? []
    const right = Math.min(block.width, row.length - c)
    for (let j = i ? 0 : 1; j < right; j++) if (row[c + j] !== '' && row[c + j]?.trim() && block.at(i, j) !== undefined) return true
  }
  return false
}

export class Spills {
  /** Regions by the block of 64 rows that they touch, the later anchor last. */
  readonly #buckets = new Map<number, Region[]>()
  readonly #regions: Region[]

  constructor(sheet: Sheet, anchors: readonly Anchor[]) {
    this.#regions = anchors.toSorted((a, b) => a.r - b.r || a.c - b.c).map((anchor) => ({ ...anchor, blocked: isBlocked(anchor, sheet) }))
    for (const region of this.#regions) {
      const last = region.blocked ? region.r : region.r + region.block.height - 1
      for (let bucket = region.r >> BUCKET; bucket <= last >> BUCKET; bucket++) {
        const held = this.#buckets.get(bucket)
        if (held) held.push(region)
        else this.#buckets.set(bucket, [region])
      }
    }
  }

  /** What a spill shows in a cell; "#SPILL!" in the anchor of one that has no room. */
  text(r: number, c: number): string | undefined {
    const held = this.#buckets.get(r >> BUCKET)
    if (!held) return undefined
    for (let k = held.length - 1; k >= 0; k--) {
      const region = held[k]
      if (!region || r < region.r || c < region.c) continue
      if (region.blocked) {
        if (r === region.r && c === region.c) return '#SPILL!'
        continue
      }
      const content = region.block.at(r - region.r, c - region.c)
      if (content !== undefined) return displayText(content)
    }
    return undefined
  }

  /** All of it by cell key. */
  toMap(): Map<string, string> {
    const map = new Map<string, string>()
    for (const { r, c, block, blocked } of this.#regions) {
      if (blocked) map.set(cellKey(r, c), '#SPILL!')
      else block.each((content, i, j) => void map.set(cellKey(r + i, c + j), displayText(content)))
    }
    return map
  }
}
