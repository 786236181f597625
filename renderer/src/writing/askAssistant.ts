// Hands the words of a document to the assistant. What comes back is shown first, and one Undo takes it back.
import type { Editor, JSONContent } from '@tiptap/core'
import { createElement } from 'react'
import { markdownToPage } from '../../../shared/markdown/markdownToPage.ts'
import { AiMarkup, answered, cleanAiMarkup, isMarkup } from '../editorKit/index.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { assistant } from '../lib/services/assistant.ts'
import { looksBetween, withLooks } from './keptLooks.ts'
import { answerByLines, KEEP_SIGNS, passageOf, putBack, withAllSigns } from './keptThings.ts'
import { textBetween, textOf } from './words.ts'

const tell = (text: string) => showNotice({ text, icon: 'info' }, 8000)
const NOT_READY = 'The assistant is not ready yet.'
const NO_TEXT = 'There is nothing in the document to work on yet. Add some text first.'
const CLOSED = 'This document cannot be changed. Copy the result to keep it.'

function selectedText(editor: Editor): string {
  const { from, to } = editor.state.selection
  return textBetween(editor.state.doc, from, to)
}

/** The selected words, or the whole text. */
export function askAboutText(editor: Editor) {
  const services = assistant()
  if (services) services.ask({ text: selectedText(editor) || textOf(editor.state.doc) })
  else tell(NOT_READY)
}

/** Behind what is selected: nothing that stands there goes. A sentence when it could not be written. */
function addAtCaret(editor: Editor, content: JSONContent[]): string | null {
  if (editor.isDestroyed || !editor.isEditable) return CLOSED
  if (!content.length) return 'Could not parse the AI output.'
  editor.chain().focus().insertContentAt(editor.state.selection.to, content).run()
  return null
}
const addWords = (editor: Editor) => async (result: string) => addAtCaret(editor, markdownToPage(result).content ?? [])

/** Formatted text from an instruction, put where the caret is. */
const formatted = (editor: Editor) => ({
  text: '',
  async make(prompt: string) {
    const { html } = await answered(api.ai.suggestDocContent({ prompt }))
    return isMarkup(html) ? cleanAiMarkup(html) : html
  },
  show: (html: string) => createElement(AiMarkup, { html }),
  async apply(text: string) {
    if (!isMarkup(text)) return addWords(editor)(text)
    const { htmlToNodes } = await import('../lib/pastePayload/htmlNodes.ts')
    return addAtCaret(editor, htmlToNodes(text))
  },
})

/** Of all of it, however long: a summary of the beginning alone would pass for one of the whole. */
export function summariseText(editor: Editor) {
  const services = assistant()
  const text = textOf(editor.state.doc)
  if (!services) return tell(NOT_READY)
  if (!text.trim()) return tell(NO_TEXT)
  const { make, ...answer } = formatted(editor)
  services.transform({
    ...answer,
    label: 'Summarize this document',
    instruction: 'Summarise the following document into a short, clear summary with a heading and a few concise points.',
    awaitsInput: false,
    make: (instruction) => make(`${instruction} Return formatted HTML only.\n\n${text}`),
  })
}

/** The selected words, or the whole text. The translation stands beside what it was made from. */
export function translateText(editor: Editor, language: string) {
  const services = assistant()
  const text = selectedText(editor) || textOf(editor.state.doc)
  if (!services) return tell(NOT_READY)
  if (!text.trim()) return tell(NO_TEXT)
  services.transform({
    text,
    label: 'Translate',
    instruction: `Translate this text into ${language}. Preserve its structure.`,
    awaitsInput: false,
    apply: addWords(editor),
  })
}

export function draftText(editor: Editor) {
  const services = assistant()
  if (!services) return tell(NOT_READY)
  services.transform({ ...formatted(editor), label: 'Draft with AI', instruction: '', awaitsInput: true })
}

/** With what the answer makes bold. Asterisks that stood there before mean something else. */
function wordsOfLine(answer: string, before: string): JSONContent[] {
  const parts = before.includes('**') ? [answer] : answer.split(/\*\*(?=\S)(.+?)(?<=\S)\*\*/)
  return parts.flatMap((text, at) => (text ? { type: 'text', text, ...(at % 2 && { marks: [{ type: 'bold' }] }) } : []))
}

const REWRITE = {
  label: 'Rewrite with AI',
  instruction: 'Rewrite this text to read more clearly and naturally, preserving the meaning.',
}
/**
 * Without an action the user says first what they want. An action with nothing selected works on the whole text, and its result is
 * put where the caret is.
 */
export function rewriteText(editor: Editor, action?: { label: string; instruction: string }) {
  const services = assistant()
  const { from, to } = editor.state.selection
  if (!services) return tell(NOT_READY)
  if (!selectedText(editor)) {
    const whole = textOf(editor.state.doc)
    if (!action) tell('Select some text to rewrite first.')
    else if (!whole.trim()) tell(NO_TEXT)
    else services.transform({ text: whole, ...action, awaitsInput: false, apply: addWords(editor) })
    return
  }
  const { text, kept } = passageOf(editor.state.doc, from, to)
  const { label, instruction } = action ?? REWRITE
  services.transform({
    text,
    label,
    instruction: kept.size ? `${instruction} ${KEEP_SIGNS}` : instruction,
    awaitsInput: !action,
    async apply(answer) {
      const { doc, schema } = editor.state
      // The words may have moved or changed while the answer was on its way.
      const passage = !editor.isDestroyed && doc.content.size >= to ? passageOf(doc, from, to) : null
      if (passage?.text !== text) return 'The text has changed since. Copy the result to keep it.'
      const answers = answerByLines(answer, passage)
      const chain = editor.chain().focus()
      if (answers) {
        chain.command(({ tr }) => {
          for (const [index, line] of [...(passage.lines ?? []).entries()].reverse()) {
            const words = withLooks(putBack(wordsOfLine(answers[index] ?? '', line.text), kept), looksBetween(doc, line.from, line.to))
            const nodes = words.map((one) => schema.nodeFromJSON(one))
            tr.replaceWith(line.from, line.to, nodes)
          }
          return true
        })
      } else {
        const content = putBack(markdownToPage(withAllSigns(answer, kept)).content ?? [], kept)
        chain.insertContentAt({ from, to }, withLooks(content, looksBetween(doc, from, to)))
      }
      chain.run()
      return null
    },
  })
}
