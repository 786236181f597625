// biome-ignore-all lint/style/noNonNullAssertion: every index is a node or a pair counted beforehand
// A hierarchy from top to bottom: shapes in layers, lines from one layer to the
// next, few crossings, each shape near the middle of its neighbours.

import type { Positions, Sizes } from './blocks.ts'
import { findBackLines, longestWays } from './cycles.ts'
import { degree, type Links, linksOf, type Pair } from './links.ts'
import { placeRows } from './places.ts'
import { orderRows } from './rows.ts'

/** The top left corner of every shape; the first row starts at y 0. */
export function layeredLayout(ids: readonly string[], sizes: Sizes, pairs: readonly Pair[], nodeGap: number, layerGap: number): Positions {
  const count = ids.length
  const { from, to } = directedPairs(ids, pairs)
  const layer = assignLayers(linksOf(count, from, to), linksOf(count, to, from))
  const graph = splitLongLines(layer, from, to)

  const dummyWidth = Math.max(4, Math.min(16, nodeGap / 2))
  const widths = new Float64Array(graph.layer.length).fill(dummyWidth)
  ids.forEach((id, i) => {
    widths[i] = sizes.get(id)?.w ?? 0
  })
  const rows = orderRows(graph.layer, graph.before, graph.after)
  const gapBetween = (a: number, b: number) => (widths[a]! + widths[b]!) / 2 + (a >= count || b >= count ? nodeGap / 2 : nodeGap)
  const centres = placeRows(rows, graph.before, graph.after, gapBetween)

  const positions: Positions = new Map(ids.map((id) => [id, { x: 0, y: 0 }]))
  let top = 0
  for (const row of rows) {
    const shapes = [...row].filter((node) => node < count)
    const height = shapes.reduce((most, node) => Math.max(most, sizes.get(ids[node]!)?.h ?? 0), 0)
    for (const node of shapes) {
      const id = ids[node]!
      positions.set(id, { x: centres[node]! - widths[node]! / 2, y: top + (height - (sizes.get(id)?.h ?? 0)) / 2 })
    }
    top += height + layerGap
  }
  return positions
}

/** The lines as pairs of places, those that lead back turned round; no loops, no repeats. */
function directedPairs(ids: readonly string[], pairs: readonly Pair[]): { from: number[]; to: number[] } {
  const places = new Map(ids.map((id, i) => [id, i]))
  const ends = pairs.flatMap(([a, b]) => {
    const [source, target] = [places.get(a), places.get(b)]
    return source === undefined || target === undefined ? [] : [[source, target] as const]
  })
  const back = findBackLines(
    ids.length,
    ends.map((end) => end[0]),
    ends.map((end) => end[1]),
  )
  const seen = new Set<number>()
  const from: number[] = []
  const to: number[] = []
  ends.forEach(([source, target], k) => {
    const [a, b] = back[k] ? [target, source] : [source, target]
    const key = a * ids.length + b
    if (a === b || seen.has(key)) return
    seen.add(key)
    from.push(a)
    to.push(b)
  })
  return { from, to }
}

/** By the longest way from a source; sources themselves stand just above their nearest successor. */
function assignLayers(after: Links, before: Links): Int32Array {
  const layer = longestWays(after, before)
  for (let i = 0; i < layer.length; i++) {
    if (degree(before, i) > 0 || degree(after, i) === 0) continue
    let nearest = Number.POSITIVE_INFINITY
    for (let k = after.start[i]!; k < after.start[i + 1]!; k++) nearest = Math.min(nearest, layer[after.items[k]!]!)
    layer[i] = Math.max(layer[i]!, nearest - 1)
  }
  return layer
}

/** A line over several layers passes a dummy on each one in between; dummies follow the shapes in number. */
function splitLongLines(shapes: Int32Array, from: readonly number[], to: readonly number[]) {
  let count = shapes.length
  for (let k = 0; k < from.length; k++) count += shapes[to[k]!]! - shapes[from[k]!]! - 1
  const pairs = from.length + count - shapes.length
  const layer = new Int32Array(count)
  layer.set(shapes)
  const upper = new Int32Array(pairs)
  const lower = new Int32Array(pairs)
  let dummy = shapes.length
  let at = 0
  for (let k = 0; k < from.length; k++) {
    let above = from[k]!
    for (let r = shapes[above]! + 1; r < shapes[to[k]!]!; r++) {
      layer[dummy] = r
      upper[at] = above
      lower[at++] = dummy
      above = dummy++
    }
    upper[at] = above
    lower[at++] = to[k]!
  }
  return { layer, after: linksOf(count, upper, lower), before: linksOf(count, lower, upper) }
}
