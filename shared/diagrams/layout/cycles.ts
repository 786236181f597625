// biome-ignore-all lint/style/noNonNullAssertion: every index is a node or a link counted beforehand
import { degree, type Links, linksOf } from './links.ts'

/**
 * Marks the lines that lead back: a depth-first search from the roots, then from
 * all nodes in order, meets their target on its own path. Without them there are no circles.
 */
export function findBackLines(count: number, from: readonly number[], to: readonly number[]): Uint8Array {
  const out = linksOf(count, from, to)
  // The same order as `out.items`, but holding the line instead of its target.
  const lines = linksOf(count, from, Int32Array.from(from.keys())).items
  const hasIncoming = new Uint8Array(count)
  for (const node of to) hasIncoming[node] = 1

  const back = new Uint8Array(from.length)
  const UNSEEN = 0
  const ON_PATH = 1
  const LEFT = 2
  const state = new Uint8Array(count)
  const next = out.start.slice()
  const path = new Int32Array(count)
  const visit = (root: number) => {
    if (state[root] !== UNSEEN) return
    let depth = 0
    path[0] = root
    state[root] = ON_PATH
    while (depth >= 0) {
      const node = path[depth]!
      const k = next[node]!
      if (k === out.start[node + 1]) {
        state[node] = LEFT
        depth--
        continue
      }
      next[node] = k + 1
      const target = out.items[k]!
      if (state[target] === ON_PATH) back[lines[k]!] = 1
      else if (state[target] === UNSEEN) {
        state[target] = ON_PATH
        path[++depth] = target
      }
    }
  }
  for (let i = 0; i < count; i++) if (!hasIncoming[i]) visit(i)
  for (let i = 0; i < count; i++) visit(i)
  return back
}

/** For each node the length of the longest way that leads to it; nodes on circles count as 0. */
export function longestWays(after: Links, before: Links): Int32Array {
  const count = after.start.length - 1
  const layer = new Int32Array(count)
  const waiting = new Int32Array(count)
  const queue: number[] = []
  for (let i = 0; i < count; i++) {
    waiting[i] = degree(before, i)
    if (!waiting[i]) queue.push(i)
  }
  for (let q = 0; q < queue.length; q++) {
    const node = queue[q]!
    for (let k = after.start[node]!; k < after.start[node + 1]!; k++) {
      const next = after.items[k]!
      layer[next] = Math.max(layer[next]!, layer[node]! + 1)
      if (--waiting[next]! === 0) queue.push(next)
    }
  }
  return layer
}
