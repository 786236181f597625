// A written document as the markup of a page, without an editor.
import { getSchema } from '@tiptap/core'
import { DOMSerializer, type Schema } from '@tiptap/pm/model'
import { emptyTree, prepareTree, treeOfBody } from './body.ts'
import { buildDocEditorExtensions } from './extensions.ts'

let schema: Schema | undefined

export function readOnlyText(body: unknown): HTMLElement | DocumentFragment {
  schema ??= getSchema(buildDocEditorExtensions({ interactive: false }))
  const node = schema.nodeFromJSON(prepareTree(treeOfBody(body) ?? emptyTree(), schema))
  return DOMSerializer.fromSchema(schema).serializeFragment(node.content)
}
