// The content of pages: a rich-text tree as JSON. Older ones hold Markdown.

import type { Editor } from '@tiptap/core'
import { withEmptied, withoutEmptied } from '../../../../shared/liveDocuments/emptiedParagraphs.ts'
import { mergeJoining } from '../../../../shared/liveDocuments/mergeBodies.ts'
import { joinLines, joinTexts } from '../../../../shared/mergeTexts.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import { bodyWithTree, type DocTree, emptyTree, prepareTree, restoreTree, treeOfBody } from '../../lib/richText/body.ts'
import { readMarkdown } from '../../lib/richText/pastedMarkdown.ts'
import type { TextForm } from './editor/useTextEditor.ts'

export function readPage(editor: Editor, content: string): DocTree {
  if (!content.trim()) return emptyTree()
  const tree = treeOfBody(content)
  return tree ? prepareTree(tree, editor.schema) : readMarkdown(editor, content)
}

const changed = (old: string, other: string, own: string) => joinTexts(old, own, other, ' / ').text

/** As this editor writes them: others leave out what is usual, and would seem to have changed every block. */
function blocksOf(editor: Editor, content: string): DocTree['content'] {
  const tree = restoreTree(editor.schema.nodeFromJSON(readPage(editor, content)).toJSON() as DocTree)
  return tree.content ?? []
}

export const pageForm: TextForm = {
  delay: 400,
  read: readPage,
  write: (editor, before) => JSON.stringify(bodyWithTree(parseJson(before), restoreTree(editor.getJSON()) as DocTree)),
  /** Two who write at once both keep their words, as the core does it. */
  merge(editor, ...texts) {
    const [base = [], mine = [], theirs = []] = texts.map((text) => blocksOf(editor, text))
    const { body: content } = mergeJoining(base, theirs, mine, { added: () => null, changed, lines: joinLines })
    return JSON.stringify(bodyWithTree(parseJson(texts[2]), { type: 'doc', content }))
  },
  /** What was written here goes, also where somebody has written on right below it. */
  mergeStep(editor, ...texts) {
    const [from = [], to = [], now = []] = texts.map((text) => blocksOf(editor, text))
    const { body } = mergeJoining(from, now, withEmptied(from, to) as typeof from, { added: () => null, changed })
    return JSON.stringify(bodyWithTree(parseJson(texts[2]), { type: 'doc', content: withoutEmptied(body) as typeof body }))
  },
}
