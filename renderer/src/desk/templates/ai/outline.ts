// A proposed document in a few lines.
import { isObject } from '../../../../../shared/records/common.ts'

export interface OutlineLine {
  kind: string
  text: string
}
const MOST_BLOCKS = 8
const MOST_ITEMS = 4
const MOST_LINES = 7

export function plainTextOf(nodes: unknown): string {
  const read = (node: unknown): string => {
    if (!isObject(node)) return ''
    return typeof node.text === 'string' ? node.text : (Array.isArray(node.content) ? node.content : []).map(read).join('')
  }
  return (Array.isArray(nodes) ? nodes : []).map(read).join('').trim()
}

export function docOutlineLines(document: unknown): OutlineLine[] {
  if (!isObject(document) || !Array.isArray(document.content)) return []
  const lines = document.content.slice(0, MOST_BLOCKS).flatMap((block: unknown): OutlineLine[] => {
    if (!isObject(block)) return []
    const { type, attrs, content } = block
    if (type === 'heading') return [{ kind: `h${(isObject(attrs) && attrs.level) || 1}`, text: plainTextOf(content) }]
    if (type === 'taskList' || type === 'bulletList' || type === 'orderedList') {
      const items = Array.isArray(content) ? content.slice(0, MOST_ITEMS) : []
      return items.map((item) => ({ kind: type === 'taskList' ? 'task' : 'item', text: plainTextOf([item]) }))
    }
    return [{ kind: 'p', text: plainTextOf(content) }]
  })
  return lines.filter(({ text }) => text).slice(0, MOST_LINES)
}
