// biome-ignore-all lint/style/noNonNullAssertion: rows hold nodes only, and positions stay below their row's length
// The order of the shapes within the rows of a layered drawing: as few crossings as a few sweeps can reach.
import { degree, type Links } from './links.ts'

/** The nodes of each layer from left to right; `position` says where in its row a node stands. */
export interface Rows {
  rows: Int32Array[]
  position: Int32Array
}

const SWEEPS = 24
const SWEEPS_LARGE = 8
const LARGE = 600

export function orderRows(layer: Int32Array, before: Links, after: Links): Int32Array[] {
  const state = firstOrder(layer, before, after)
  const { rows } = state
  let best = rows.map((row) => row.slice())
  let least = countRowCrossings(state, after)
  const sweeps = layer.length > LARGE ? SWEEPS_LARGE : SWEEPS
  const keys = new Float64Array(layer.length)
  for (let k = 0; k < sweeps && least > 0; k++) {
    if (k % 2 === 0) for (let r = 1; r < rows.length; r++) sortRow(state, r, before, keys)
    else for (let r = rows.length - 2; r >= 0; r--) sortRow(state, r, after, keys)
    transposeAdjacent(state, before, after)
    const total = countRowCrossings(state, after)
    if (total < least) {
      least = total
      best = rows.map((row) => row.slice())
    }
  }
  return best
}

/** Depth first from the nodes without predecessors, so that chains stand below each other. */
function firstOrder(layer: Int32Array, before: Links, after: Links): Rows {
  const count = layer.length
  const sizes: number[] = []
  for (const at of layer) sizes[at] = (sizes[at] ?? 0) + 1
  const rows = Array.from(sizes, (size) => new Int32Array(size ?? 0))
  const filled = new Int32Array(rows.length)
  const position = new Int32Array(count)
  const reached = new Uint8Array(count)
  const stack: number[] = []
  const walk = (root: number) => {
    stack.push(root)
    for (let node = stack.pop(); node !== undefined; node = stack.pop()) {
      if (reached[node]) continue
      reached[node] = 1
      const r = layer[node]!
      position[node] = filled[r]!
      rows[r]![filled[r]!++] = node
      for (let k = after.start[node + 1]! - 1; k >= after.start[node]!; k--) if (!reached[after.items[k]!]) stack.push(after.items[k]!)
    }
  }
  for (let i = 0; i < count; i++) if (degree(before, i) === 0) walk(i)
  for (let i = 0; i < count; i++) walk(i)
  return { rows, position }
}

/** By the average position of the neighbours in the row that was just ordered. */
function sortRow({ rows, position }: Rows, r: number, links: Links, keys: Float64Array): void {
  const row = rows[r]!
  let sorted = true
  let last = Number.NEGATIVE_INFINITY
  for (const node of row) {
    const from = links.start[node]!
    const to = links.start[node + 1]!
    let sum = 0
    for (let k = from; k < to; k++) sum += position[links.items[k]!]!
    const key = to > from ? sum / (to - from) : position[node]!
    keys[node] = key
    if (key < last) sorted = false
    last = key
  }
  if (sorted) return
  row.sort((a, b) => keys[a]! - keys[b]! || position[a]! - position[b]!)
  for (let i = 0; i < row.length; i++) position[row[i]!] = i
}

/** Swaps neighbours while that saves crossings. */
export function transposeAdjacent({ rows, position }: Rows, before: Links, after: Links): void {
  for (let pass = 0; pass < 2; pass++) {
    let swapped = false
    for (const row of rows) {
      for (let i = 0; i + 1 < row.length; i++) {
        const a = row[i]!
        const b = row[i + 1]!
        const gain = swapGain(before, position, a, b) + swapGain(after, position, a, b)
        if (gain <= 0) continue
        row[i] = b
        row[i + 1] = a
        position[b] = i
        position[a] = i + 1
        swapped = true
      }
    }
    if (!swapped) return
  }
}

/** How many crossings go when `b` stands before `a` instead of after it. */
function swapGain(links: Links, position: Int32Array, a: number, b: number): number {
  const a1 = links.start[a]!
  const a2 = links.start[a + 1]!
  const b1 = links.start[b]!
  const b2 = links.start[b + 1]!
  if ((a2 - a1) * (b2 - b1) > 400) return swapGainOfHubs(places(links, position, a), places(links, position, b))
  let gain = 0
  for (let k = a1; k < a2; k++) {
    const p = position[links.items[k]!]!
    for (let m = b1; m < b2; m++) {
      const q = position[links.items[m]!]!
      if (p > q) gain++
      else if (p < q) gain--
    }
  }
  return gain
}

const places = (links: Links, position: Int32Array, node: number) =>
  links.items
    .slice(links.start[node], links.start[node + 1])
    .map((each) => position[each]!)
    .sort()

function swapGainOfHubs(ofA: Int32Array, ofB: Int32Array): number {
  let gain = 0
  let less = 0
  let notMore = 0
  for (const p of ofA) {
    while (less < ofB.length && ofB[less]! < p) less++
    while (notMore < ofB.length && ofB[notMore]! <= p) notMore++
    gain += less - (ofB.length - notMore)
  }
  return gain
}

/** Crossings between all adjacent rows: inversions among the lower ends, counted with a Fenwick tree. */
export function countRowCrossings({ rows, position }: Rows, after: Links): number {
  let total = 0
  let widest = 0
  for (const row of rows) widest = Math.max(widest, row.length)
  const tree = new Int32Array(widest + 1)
  const ends: number[] = []
  for (let r = 0; r + 1 < rows.length; r++) {
    const width = rows[r + 1]!.length
    tree.fill(0, 0, width + 1)
    let seen = 0
    for (const node of rows[r]!) {
      ends.length = 0
      for (let k = after.start[node]!; k < after.start[node + 1]!; k++) ends.push(position[after.items[k]!]!)
      if (ends.length > 1) ends.sort((a, b) => a - b)
      for (const end of ends) {
        let notGreater = 0
        for (let i = end + 1; i > 0; i -= i & -i) notGreater += tree[i]!
        total += seen - notGreater
        for (let i = end + 1; i <= width; i += i & -i) tree[i]!++
        seen++
      }
    }
  }
  return total
}
