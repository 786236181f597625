// Empty paragraphs stand in for deleted ones while two versions become one.
import { isObject } from '../records/common.ts'
import type { Sequence } from './findSame.ts'
import { findWrittenOn, GONE, holdsBlocks, plainText } from './writtenParagraphs.ts'

const emptied = (element: unknown): unknown => {
  if (!isObject(element)) return element
  if (element.type === 'text') return { type: 'text', text: '' }
  return { ...element, ...(Array.isArray(element.content) && { content: element.content.map(emptied) }), [GONE]: true }
}
/** With an empty one for each old paragraph that is not there: what was written in it since goes there alone. */
export function withEmptied(base: Sequence, other: Sequence): unknown[] {
  const places = findWrittenOn(base, other)
  let from = 0
  const before = base.flatMap((element, at) => {
    const place = places[at] ?? -1
    if (place < 0) return plainText(element) ? [emptied(element)] : []
    const [there, added] = [other[place], other.slice(from, place)]
    from = place + 1
    if (!isObject(element) || !isObject(there) || !holdsBlocks(element) || !holdsBlocks(there)) return [...added, there]
    return [...added, { ...there, content: withEmptied(element.content as Sequence, there.content as Sequence) }]
  })
  return [...before, ...other.slice(from)]
}
const isStillEmpty = (element: unknown): boolean => {
  if (!isObject(element)) return false
  if (element.type === 'text') return element.text === ''
  return GONE in element && (!Array.isArray(element.content) || element.content.every(isStillEmpty))
}
export const withoutEmptied = (merged: Sequence): unknown[] =>
  merged.flatMap((element) => {
    if (!isObject(element)) return [element]
    if (isStillEmpty(element)) return []
    const { [GONE]: _, ...block } = element
    if (!holdsBlocks(block)) return [block]
    const content = withoutEmptied(block.content as Sequence)
    return content.length ? [{ ...block, content }] : []
  })
