// What two people have written at one place, one below the other.
import type { Sequence } from './findSame.ts'
import { findBegun, isEmptyLine } from './writtenParagraphs.ts'

/** Both wrote anew here: both texts stay, one after the other. Free rows stay below them. */
export function putBelow(base: Sequence, first: Sequence, second: Sequence): Sequence {
  const upper = first.slice(0, endOfFilled(first))
  const known = new Set([...base, ...upper].map((element) => JSON.stringify(element)))
  // An empty line is no other's: whoever has begun it goes on writing there.
  let isNew = false
  const added = second.slice(0, endOfFilled(second)).filter((element) => {
    isNew = !known.has(JSON.stringify(element)) || (isNew && isEmptyLine(element))
    return isNew
  })
  const isBegun = findBegun(added, upper)
  const lower = added.filter((element) => !isBegun.has(element))
  const isBegunAbove = findBegun(upper, lower)
  const written = [...upper.filter((element) => !isBegunAbove.has(element)), ...lower]
  const free = [first.slice(upper.length), second.slice(endOfFilled(second))].sort((a, b) => b.length - a.length)[0] ?? []
  return [...written, ...free.slice(0, Math.max(0, Math.max(first.length, second.length) - written.length))]
}

const isFreeRow = (row: unknown) => Array.isArray(row) && row.every((cell) => cell === '')
export const endOfFilled = (rows: Sequence) => rows.findLastIndex((row) => !isFreeRow(row)) + 1
