// Tracked changes in a stored text: taken over or taken back, without an editor.
import type { TextNode } from './tree.ts'

const has = (node: TextNode, mark: string): boolean => !!node.marks?.some((one) => one.type === mark)
const isEmptyStyle = (attrs: Record<string, unknown> | undefined) =>
  Object.values(attrs ?? {}).every((value) => value === null || value === '')

/** Without the mark. Older texts drew their changes with lines of their own, which go with it. */
function withoutMark(node: TextNode, name: 'insertion' | 'deletion'): TextNode {
  const isLegacy = node.marks?.some((mark) => mark.type === name && mark.attrs?.legacyStyle === true)
  const line = name === 'insertion' ? 'underline' : 'strike'
  const marks = node.marks?.filter(
    (mark) => mark.type !== name && !(isLegacy && (mark.type === line || (mark.type === 'textStyle' && isEmptyStyle(mark.attrs)))),
  )
  const { marks: _, ...rest } = node
  return marks?.length ? { ...rest, marks } : rest
}

function settle(node: TextNode, drop: 'insertion' | 'deletion', keep: 'insertion' | 'deletion'): TextNode | null {
  if (node.type === 'text') {
    if (has(node, drop)) return null
    return has(node, keep) ? withoutMark(node, keep) : node
  }
  if (!node.content) return node
  const content = node.content.map((child) => settle(child, drop, keep))
  if (content.every((child, index) => child === node.content?.[index]) && !content.some((child) => child && isAdded(child))) return node
  const kept: TextNode[] = []
  for (const child of content) {
    if (!child) continue
    const before = kept.at(-1)
    if (!isAdded(child)) kept.push(child)
    // A suggested paragraph was part of the one before it.
    else if (drop === 'insertion' && before?.type !== undefined && /^(?:paragraph|heading)$/.test(before.type)) {
      kept.splice(-1, 1, { ...before, content: [...(before.content ?? []), ...(child.content ?? [])] })
    } else kept.push({ ...child, attrs: { ...child.attrs, added: null } })
  }
  return { ...node, content: kept }
}
const isAdded = ({ attrs }: TextNode): boolean => attrs?.added === true

export const acceptTrackedChanges = (tree: TextNode): TextNode => settle(tree, 'deletion', 'insertion') ?? tree
export const rejectTrackedChanges = (tree: TextNode): TextNode => settle(tree, 'insertion', 'deletion') ?? tree

export const hasTrackedChanges = (node: TextNode): boolean =>
  node.type === 'text' ? has(node, 'insertion') || has(node, 'deletion') : !!node.content?.some(hasTrackedChanges)
