// Hands the words of a document to the assistant.
import type { Editor } from '@tiptap/core'
import { markdownToPage } from '../../../shared/markdown/markdownToPage.ts'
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

const LONGEST = 12_000
/** Of the beginning, where the document is long; the summary is put where the caret is. */
export function summariseText(editor: Editor) {
  const services = assistant()
  const text = textOf(editor.state.doc)
  if (!services) return tell('The assistant is not ready yet.')
  if (!text.trim()) return tell('There is nothing to summarize yet.')
  services.transform({
    text: text.slice(0, LONGEST),
    label: 'Summarize this document',
    instruction: 'Summarise this text concisely, keeping the key points.',
    awaitsInput: false,
    async apply(result) {
      if (editor.isDestroyed || !editor.isEditable) return 'This document cannot be changed. Copy the result to keep it.'
      editor
        .chain()
        .focus()
        .insertContent(markdownToPage(result).content ?? [])
        .run()
      return null
    },
  })
}

const REWRITE = {
  label: 'Rewrite with AI',
  instruction: 'Rewrite this text to read more clearly and naturally, preserving the meaning.',
}
/** Without an action the user says first what they want. */
export function rewriteText(editor: Editor, action?: { label: string; instruction: string }) {
  const services = assistant()
  const text = selectedText(editor)
  const { from, to } = editor.state.selection
  if (!text) tell('Select the words to rewrite first.')
  else if (services) {
    services.transform({
      text,
      ...(action ?? REWRITE),
      awaitsInput: !action,
      async apply(result) {
        // The words may have moved or changed while the answer was on its way.
        if (editor.isDestroyed || editor.state.doc.content.size < to || editor.state.doc.textBetween(from, to, '\n') !== text)
          return 'The text has changed since. Copy the result to keep it.'
        const isOneLine = !text.includes('\n') && !result.includes('\n')
        const chain = editor.chain().focus()
        // Words keep the look of those they replace.
        if (isOneLine) chain.command(({ tr }) => !!tr.insertText(result, from, to)).run()
        else chain.insertContentAt({ from, to }, markdownToPage(result).content ?? []).run()
        return null
      },
    })
  } else tell('The assistant is not ready yet.')
}
