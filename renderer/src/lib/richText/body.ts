// Reading and writing the stored form of rich text, so that nothing in it is lost in an editor that does not know all of it.
import type { JSONContent } from '@tiptap/core'
import type { Schema } from '@tiptap/pm/model'
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export type DocTree = JSONContent & { type: 'doc' }

export const emptyTree = (): DocTree => ({ type: 'doc', content: [{ type: 'paragraph' }] })

const isTree = (value: unknown): value is DocTree => isObject(value) && value.type === 'doc'

/** The tree in a stored body, bare or wrapped, as an object or as text; null when it is none. */
export function treeOfBody(body: unknown): DocTree | null {
  const value = typeof body === 'string' ? parseJson(body) : body
  if (isObject(value) && isTree(value.doc)) return value.doc
  return isTree(value) ? value : null
}

/** The new tree in the body's own form: what else stands in a wrapper stays there. */
export const bodyWithTree = (body: unknown, tree: DocTree): Record<string, unknown> =>
  isObject(body) && 'headingStyles' in body ? { ...body, doc: tree } : { ...tree }

/** The editor would show nothing at all for a single part that it does not know, and the next save would write that. */
export function prepareTree(tree: DocTree, schema: Schema): DocTree {
  const blocks = (Array.isArray(tree.content) ? tree.content : []).filter(isObject) as JSONContent[]
  const content = blocks.flatMap((block) => {
    const prepared = prepareNode(block, schema, false)
    if (fits(prepared, schema)) return prepared
    const apart = picturesApart([prepared])
    return apart.every((part) => fits(part, schema)) ? apart : { type: 'unknownBlock', attrs: { part: block } }
  })
  return { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }
}

function fits(block: JSONContent, schema: Schema): boolean {
  try {
    schema.nodeFromJSON(block).check()
    return schema.nodes[block.type ?? '']?.isInGroup('block') === true
  } catch {
    return false
  }
}

const isBlank = ({ type, text = '' }: JSONContent) => type === 'hardBreak' || (type === 'text' && /^(?:\s|&nbsp;)*$/.test(text))

/** Pictures stand between paragraphs here; in texts from elsewhere they stand among the words. */
function picturesApart(nodes: readonly JSONContent[], isInItem = false): JSONContent[] {
  const apart = nodes.flatMap((node): JSONContent[] => {
    const { type, content } = node
    if (!content) return [node]
    if (type !== 'paragraph' && type !== 'heading') return [{ ...node, content: picturesApart(content, /Item$/.test(type ?? '')) }]
    const parts: JSONContent[] = []
    let words: JSONContent[] = []
    const finish = () => {
      const kept = words.slice(0, words.findLastIndex((word) => !isBlank(word)) + 1)
      const last = kept.at(-1)
      if (last?.text) kept.splice(-1, 1, { ...last, text: last.text.trimEnd() })
      if (last) parts.push({ ...node, content: kept })
      words = []
    }
    for (const child of content) {
      if (child.type === 'image') {
        finish()
        parts.push({ type: 'image', attrs: child.attrs })
      } else if (words.length) words.push(child)
      else if (!isBlank(child)) words.push(child.text ? { ...child, text: child.text.trimStart() } : child)
    }
    finish()
    return parts.length ? parts : [node]
  })
  // An item of a list begins with words.
  return isInItem && apart[0]?.type === 'image' ? [{ type: 'paragraph' }, ...apart] : apart
}

function prepareNode(node: JSONContent, schema: Schema, inline: boolean): JSONContent {
  const type = schema.nodes[node.type ?? '']
  if (!type) return { type: inline ? 'unknownInline' : 'unknownBlock', attrs: { part: node } }
  const result: JSONContent = { ...node }
  if (Array.isArray(node.content)) {
    result.content = node.content
      .filter((child) => isObject(child) && !(child.type === 'text' && !child.text))
      .map((child) => prepareNode(child, schema, type.inlineContent))
  }
  if (Array.isArray(node.marks)) {
    result.marks = node.marks
      .filter(isObject)
      .map((mark) => (schema.marks[mark.type as string] ? mark : { type: 'unknownMark', attrs: { part: mark } })) as JSONContent['marks']
  }
  return result
}

/** Puts the parts back that `prepareTree` has wrapped. */
export function restoreTree<T extends JSONContent>(node: T): T {
  const wrapped: unknown = node.type === 'unknownBlock' || node.type === 'unknownInline' ? node.attrs?.part : null
  if (wrapped) return wrapped as T
  const result = { ...node }
  if (node.content) result.content = node.content.map(restoreTree)
  if (node.marks?.some((mark) => mark.type === 'unknownMark')) {
    result.marks = node.marks.map((mark) =>
      mark.type === 'unknownMark' && mark.attrs?.part ? mark.attrs.part : mark,
    ) as JSONContent['marks']
  }
  return result
}
