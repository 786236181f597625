// The content of Markdown notes.

import type { Editor } from '@tiptap/core'
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import { readMarkdown } from '../../lib/richText/pastedMarkdown.ts'
import type { TextForm } from './editor/useTextEditor.ts'

function isBlank({ state: { doc } }: Editor) {
  let blank = !doc.textContent.trim()
  doc.descendants(({ isLeaf, isText, type }) => {
    if (isLeaf && !isText && type.name !== 'hardBreak') blank = false
  })
  return blank
}

export const markdownForm: TextForm = {
  read: (editor, content) => readMarkdown(editor, content),
  write(editor) {
    const text = editor.getMarkdown()
    // An editor that holds something must never empty the stored text.
    return text || isBlank(editor) ? text : null
  },
  merge(editor, base, mine, theirs) {
    // In the words of this editor: the same text can be written in many ways.
    const own = (text: string) => editor.markdown?.serialize(readMarkdown(editor, text)) ?? text
    return mergeTexts(own(base), mine, own(theirs))
  },
}
