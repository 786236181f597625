// Puts what somebody else wrote into the open text. What was typed here meanwhile stays, and so do caret and steps.
import type { Editor } from '@tiptap/core'
import { mergeStored } from '../../../shared/liveDocuments/mergeStored.ts'
import type { NewerBody } from '../lib/documents/newerBody.ts'
import { type DocTree, emptyTree, prepareTree, treeOfBody } from '../lib/richText/body.ts'
import { treeOfDoc } from './textBody.ts'

export async function takeNewer(editor: Editor, { body, shown, own }: NewerBody): Promise<void> {
  const { takeNewerText } = await import('../liveDocuments/index.ts')
  if (editor.isDestroyed) return
  const { schema, state } = editor
  const treeOf = (value: unknown) => treeOfBody(value) ?? emptyTree()
  // As the editor holds it: what another hand wrote lacks the attributes that the editor adds, and would pass for words typed here.
  const held = (tree: DocTree) => schema.nodeFromJSON(prepareTree(tree, schema))
  const before = held(treeOf(shown))
  const isAsShown = before.eq(state.doc)
  takeNewerText(editor, isAsShown ? treeOf(body) : mergeStored(treeOfDoc(before), treeOfDoc(state.doc), treeOfDoc(held(treeOf(body)))), own)
}
