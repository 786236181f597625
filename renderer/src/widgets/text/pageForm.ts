// The content of pages: a rich-text tree as JSON. Older ones hold Markdown.

import type { Editor } from '@tiptap/core'
import { mergeParts } from '../../../../shared/mergeTexts.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import { bodyWithTree, type DocTree, emptyTree, prepareTree, restoreTree, treeOfBody } from '../../lib/richText/body.ts'
import { readMarkdown } from '../../lib/richText/pastedMarkdown.ts'
import type { TextForm } from './editor/useTextEditor.ts'

export function readPage(editor: Editor, content: string): DocTree {
  if (!content.trim()) return emptyTree()
  const tree = treeOfBody(content)
  return tree ? prepareTree(tree, editor.schema) : readMarkdown(editor, content)
}

/** As this editor writes them: others leave out what is usual, and would seem to have changed every block. */
function blocksOf(editor: Editor, content: string): string[] {
  const tree = restoreTree(editor.schema.nodeFromJSON(readPage(editor, content)).toJSON() as DocTree)
  return (tree.content ?? []).map((block) => JSON.stringify(block))
}

export const pageForm: TextForm = {
  delay: 400,
  read: readPage,
  write: (editor, before) => JSON.stringify(bodyWithTree(parseJson(before), restoreTree(editor.getJSON()) as DocTree)),
  /** Two windows that write in turn both keep their paragraphs. */
  merge(editor, ...texts) {
    const [base = [], mine = [], theirs = []] = texts.map((text) => blocksOf(editor, text))
    const blocks = mergeParts(base, mine, theirs).map((block) => JSON.parse(block))
    return JSON.stringify(bodyWithTree(parseJson(texts[2]), { type: 'doc', content: blocks }))
  },
}
