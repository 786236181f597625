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
  const content = blocks.map((block) => {
    const prepared = prepareNode(block, schema, false)
    try {
      schema.nodeFromJSON(prepared).check()
      return schema.nodes[prepared.type ?? '']?.isInGroup('block') ? prepared : { type: 'unknownBlock', attrs: { part: block } }
    } catch {
      return { type: 'unknownBlock', attrs: { part: block } }
    }
  })
  return { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }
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
