// The words in a drawing, bottom to top, those in groups included.
import { isObject } from '../../records/common.ts'
import { MAX_GROUP_DEPTH } from './nodes.ts'
import { storedList } from './values.ts'

/** Takes stored objects as well as read ones. */
export function drawObjectWords(objects: unknown, depth = 0): string[] {
  return storedList(objects).flatMap((object) => {
    if (!isObject(object)) return []
    if (object.type === 'text' && typeof object.text === 'string' && object.text.trim()) return [object.text.trim()]
    return object.type === 'group' && depth < MAX_GROUP_DEPTH ? drawObjectWords(object.children, depth + 1) : []
  })
}
