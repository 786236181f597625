// Hands the words of a document to the assistant.
import type { Editor } from '@tiptap/core'
import { showNotice } from '../lib/notice/notices.ts'
import { assistant } from '../lib/services/assistant.ts'
import { textOf } from './words.ts'

const tell = (text: string) => showNotice({ text, icon: 'info' }, 8000)

function selectedText(editor: Editor): string {
  const { from, to } = editor.state.selection
  return editor.state.doc.textBetween(from, to, '\n')
}

/** The selected words, or the whole text. */
export function askAboutText(editor: Editor) {
  const services = assistant()
  if (services) services.ask({ text: selectedText(editor) || textOf(editor.state.doc) })
  else tell('The assistant is not ready yet.')
}

export function rewriteText(editor: Editor) {
  const services = assistant()
  const text = selectedText(editor)
  if (!text) tell('Select the words to rewrite first.')
  else if (services) services.transform({ text, label: 'Rewrite', instruction: '', awaitsInput: true })
  else tell('The assistant is not ready yet.')
}
