// Looks for tracked changes without putting the whole document together.
import type { Node } from '@tiptap/pm/model'

export function hasTrackedMarks(doc: Node): boolean {
  let found = false
  doc.descendants((node) => {
    found ||= node.attrs.added === true || node.marks.some(({ type }) => type.name === 'insertion' || type.name === 'deletion')
    return !found
  })
  return found
}
