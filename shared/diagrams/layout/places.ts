// biome-ignore-all lint/style/noNonNullAssertion: blocks and rows are walked within their own lengths
import type { Links } from './links.ts'

/**
 * Positions nearest to the aims (least squares) that keep the order and at least these gaps:
 * nodes that would come too near to each other are merged into blocks that move as one.
 */
export function placeWithMinGaps(aims: ArrayLike<number>, gaps: ArrayLike<number>): Float64Array {
  const count = aims.length
  const placed = new Float64Array(count)
  const sums = new Float64Array(count)
  const sizes = new Int32Array(count)
  let blocks = 0
  let offset = 0
  for (let i = 0; i < count; i++) {
    if (i > 0) offset += gaps[i - 1]!
    placed[i] = offset
    sums[blocks] = aims[i]! - offset
    sizes[blocks] = 1
    blocks++
    while (blocks > 1 && sums[blocks - 2]! / sizes[blocks - 2]! >= sums[blocks - 1]! / sizes[blocks - 1]!) {
      blocks--
      sums[blocks - 1]! += sums[blocks]!
      sizes[blocks - 1]! += sizes[blocks]!
    }
  }
  let i = 0
  for (let block = 0; block < blocks; block++) {
    const mean = sums[block]! / sizes[block]!
    for (const end = i + sizes[block]!; i < end; i++) placed[i]! += mean
  }
  return placed
}

const SWEEPS = 10

/** The centres of all nodes: each as near as its row allows to the middle of its neighbours. */
export function placeRows(
  rows: readonly Int32Array[],
  before: Links,
  after: Links,
  gapBetween: (a: number, b: number) => number,
): Float64Array {
  const centres = new Float64Array(before.start.length - 1)
  const gaps = rows.map((row) => {
    const between = new Float64Array(Math.max(0, row.length - 1))
    for (let i = 0; i < between.length; i++) between[i] = gapBetween(row[i]!, row[i + 1]!)
    return between
  })
  rows.forEach((row, r) => {
    let at = 0
    for (let i = 0; i < row.length; i++) {
      if (i > 0) at += gaps[r]![i - 1]!
      centres[row[i]!] = at
    }
    for (const node of row) centres[node]! -= at / 2
  })
  const settle = (r: number, links: Links) => {
    const row = rows[r]!
    const aims = new Float64Array(row.length)
    for (let i = 0; i < row.length; i++) {
      const node = row[i]!
      let low = Number.POSITIVE_INFINITY
      let high = Number.NEGATIVE_INFINITY
      for (let k = links.start[node]!; k < links.start[node + 1]!; k++) {
        const centre = centres[links.items[k]!]!
        if (centre < low) low = centre
        if (centre > high) high = centre
      }
      aims[i] = low <= high ? (low + high) / 2 : centres[node]!
    }
    const placed = placeWithMinGaps(aims, gaps[r]!)
    for (let i = 0; i < row.length; i++) centres[row[i]!] = placed[i]!
  }
  for (let sweep = 0; sweep < SWEEPS; sweep++) {
    if (sweep % 2 === 0) for (let r = 1; r < rows.length; r++) settle(r, before)
    else for (let r = rows.length - 2; r >= 0; r--) settle(r, after)
  }
  return centres
}
