// What the assistant proposed for a mind map and nobody has accepted yet is not part of what is shared.
import { isObject, parseJson } from '../records/common.ts'

/** The content without its proposals; null when there are none, so that the text can go as it is. */
export function withoutMindmapProposals(content: string): string | null {
  if (!content.includes('pendingChildren')) return null
  const map = parseJson(content)
  if (!isObject(map)) return null
  let isChanged = false
  const waiting: unknown[] = [map.root]
  while (waiting.length) {
    const idea = waiting.pop()
    if (!isObject(idea)) continue
    if (Array.isArray(idea.pendingChildren) && idea.pendingChildren.length) {
      idea.pendingChildren = []
      isChanged = true
    }
    if (Array.isArray(idea.children)) waiting.push(...idea.children)
  }
  return isChanged ? JSON.stringify(map) : null
}
