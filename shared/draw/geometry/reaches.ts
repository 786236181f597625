// How far each object of a list reaches, as plain numbers: tens of thousands are gone through in no time, so that only what lies near
// a point or a frame is looked at itself.
import type { DrawBox, DrawNode } from '../doc/types.ts'
import { factsOf } from './facts.ts'

/** Left, top, right and bottom of each. */
const known = new WeakMap<readonly DrawNode[], Float64Array>()
function edgesOf(objects: readonly DrawNode[]): Float64Array {
  let edges = known.get(objects)
  if (!edges) {
    // Of what paints nothing they stay no numbers, and nothing is near those.
    edges = new Float64Array(4 * objects.length).fill(Number.NaN)
    for (let at = 0; at < objects.length; at++) {
      const reach = factsOf(objects[at] as DrawNode).reach
      if (reach) edges.set([reach.x, reach.y, reach.x + reach.w, reach.y + reach.h], 4 * at)
    }
    known.set(objects, edges)
  }
  return edges
}

/** Where in the list they stand, the topmost first. */
export function* objectsNear(objects: readonly DrawNode[], { x, y, w, h }: DrawBox): Generator<number> {
  const edges = edgesOf(objects)
  const [right, bottom] = [x + w, y + h]
  for (let at = edges.length - 4; at >= 0; at -= 4)
    if (
      (edges[at] as number) <= right &&
      (edges[at + 2] as number) >= x &&
      (edges[at + 1] as number) <= bottom &&
      (edges[at + 3] as number) >= y
    )
      yield at / 4
}
