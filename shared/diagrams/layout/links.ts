// biome-ignore-all lint/style/noNonNullAssertion: every index is a node or a link counted beforehand
// Who is joined to whom, as flat arrays: a long chain can need tens of thousands of places.

export type Pair = readonly [from: string, to: string]

/** The neighbours of node i are `items[start[i]]` to `items[start[i + 1] - 1]`, in the order of the pairs. */
export interface Links {
  start: Int32Array
  items: Int32Array
}

export function linksOf(count: number, from: ArrayLike<number>, to: ArrayLike<number>): Links {
  const start = new Int32Array(count + 1)
  for (let k = 0; k < from.length; k++) start[from[k]! + 1]!++
  for (let i = 0; i < count; i++) start[i + 1]! += start[i]!
  const next = start.slice()
  const items = new Int32Array(from.length)
  for (let k = 0; k < from.length; k++) items[next[from[k]!]!++] = to[k]!
  return { start, items }
}

export const degree = ({ start }: Links, i: number): number => start[i + 1]! - start[i]!
