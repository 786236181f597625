// What two versions of a list have in common.
import { longestRun } from './longestRun.ts'

export type Sequence = readonly unknown[]

/** From places in the base to those in the other, for what occurs once in both and keeps its order. */
export function findSame(base: Sequence, other: Sequence): Map<number, number> {
  const inBase = placesOf(base)
  const inOther = placesOf(other)
  const places = other.map((element, at) => {
    const content = JSON.stringify(element)
    const place = inBase.get(content)
    return inOther.get(content) === at && place !== SEVERAL ? place : undefined
  })
  return new Map([...longestRun(places)].sort((a, b) => a - b).map((at) => [places[at] ?? 0, at]))
}

const SEVERAL = -1
function placesOf(sequence: Sequence): Map<string, number> {
  const places = new Map<string, number>()
  sequence.forEach((element, at) => {
    const content = JSON.stringify(element)
    places.set(content, places.has(content) ? SEVERAL : at)
  })
  return places
}
