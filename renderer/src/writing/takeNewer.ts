// Puts what somebody else wrote into the open text. What was typed here meanwhile stays, and so do caret and steps.
import type { Editor } from '@tiptap/core'
import { mergeBodies } from '../../../shared/liveDocuments/mergeBodies.ts'
import type { NewerBody } from '../lib/documents/newerBody.ts'
import { emptyTree, treeOfBody } from '../lib/richText/body.ts'
import { treeOfDoc } from './textBody.ts'

export async function takeNewer(editor: Editor, { body, shown, own }: NewerBody): Promise<void> {
  const { takeNewerText } = await import('../liveDocuments/index.ts')
  if (editor.isDestroyed) return
  const treeOf = (value: unknown) => treeOfBody(value) ?? emptyTree()
  takeNewerText(editor, mergeBodies(treeOf(shown), treeOfDoc(editor.state.doc), treeOf(body)), own)
}
