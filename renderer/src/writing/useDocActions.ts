// What the commands of a document do beyond changing its text.

import type { Editor } from '@tiptap/core'
import { type Fragment, DOMParser as NodeParser } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { useMemo, useRef } from 'react'
import type { DocumentExport, FileComment } from '../../../bridge/families/office.ts'
import { counted } from '../../../shared/counted.ts'
import type { HeadingStyles } from '../../../shared/writing/headingStyles.ts'
import { type DocPageSetup, normalizePageSetup } from '../../../shared/writing/pageSetup.ts'
import { api } from '../lib/api/index.ts'
import { tellNotKept } from '../lib/documents/imported.ts'
import { useAsked } from '../lib/native/asked.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { takeOwnInput } from '../lib/pastePayload/intoText.ts'
import { readSystemClipboard } from '../lib/pastePayload/systemClipboard.ts'
import { editorMarkup } from '../lib/richText/pastedMarkdown.ts'
import { picturesIn, storePictures } from '../lib/richText/storePictures.ts'
import { sanitizeHtml } from '../lib/services/sanitizeHtml.ts'
import { openSnippetsFor, saveEditorSelection, withSnippetTexts } from '../snippets/index.ts'
import { draftText, rewriteText } from './askAssistant.ts'
import type { DocActions, DocDialog } from './commands.ts'
import { markComments } from './comments/marksForFile.ts'
import { watchPages } from './extensions/pagination.ts'
import { editLink } from './link.ts'
import type { DocCommenting, DocThread } from './panes/CommentsPane.tsx'
import { takeLargeTable } from './pasteLargeTable.ts'
import { pasteWords } from './pasteText.ts'
import { choosePictures, insertPictures } from './pictures.ts'
import type { FindRequest } from './shell/FindBar.tsx'
import { markupForOthers } from './webPage.ts'
import { withTables } from './withTables.ts'

interface DocActionsOptions {
  editor: Editor
  headingStyles: HeadingStyles
  title: string
  onImported: (fileName: string) => void
  /** What was said about the text. */
  threads: readonly DocThread[]
  onFileComments: DocCommenting['onFile']
  page: DocPageSetup
  setPage: (patch: Partial<DocPageSetup>) => void
  setPageView: (on: boolean) => void
  setPane: (change: (now: string | null) => string | null) => void
  setFind: (request: FindRequest) => void
  setDialog: (dialog: DocDialog | 'shortcuts') => void
  setFocusMode: (change: (on: boolean) => boolean) => void
  setPicker: (picker: 'widget' | 'document') => void
}

interface Answer {
  ok?: boolean
  error?: string
  path?: string
  html?: string
  page?: unknown
  fileName?: string
  notKept?: string
  comments?: readonly FileComment[]
}

const tell = (text: string, icon = 'info') => showNotice({ text, icon }, 8000)

export function useDocActions(options: DocActionsOptions): DocActions {
  const latest = useRef(options)
  latest.current = options
  return useMemo(() => makeActions(() => latest.current), [])
}

function makeActions(now: () => DocActionsOptions): DocActions {
  const togglePane = (id: string) => () => now().setPane((pane) => (pane === id ? null : id))

  /** A cancelled dialog says nothing; a failure says what did not work. */
  const ask = async (what: string, run: () => Promise<unknown>): Promise<Answer | null> => {
    try {
      const answer = ((await run()) ?? {}) as Answer
      if (answer.error) tell(answer.error, 'warning')
      return answer.ok === false ? null : answer
    } catch (error) {
      console.error(`[docs] could not ${what}`, error)
      tell(`Could not ${what}.`, 'warning')
      return null
    }
  }
  const exportAs = (what: string, run: (input: DocumentExport) => Promise<unknown>) => async () => {
    const { editor, title, page, headingStyles } = now()
    const answer = await ask(what, async () => {
      const html = await withTables(withSnippetTexts(editorMarkup(editor), editor.view.dom))
      return run({ html, title: title || 'document', page, headingStyles })
    })
    if (answer?.path) tell(`Saved ${answer.path}${answer.notKept ? `.${tellNotKept(answer.notKept)}` : ''}`, 'check_circle')
  }

  return {
    find: () => now().setFind({ withReplace: false }),
    findReplace: () => now().setFind({ withReplace: true }),
    saveSnippet: () => saveEditorSelection(now().editor),
    insertImage: async () => insertPictures(now().editor, await choosePictures()),
    insertLink: () => void editLink(now().editor),
    insertSnippet() {
      const { editor } = now()
      openSnippetsFor(editor, () => editor.isDestroyed || editor.commands.focus())
    },
    insertWidget: () => now().setPicker('widget'),
    insertDoc: () => now().setPicker('document'),
    outline: togglePane('outline'),
    comments: togglePane('comments'),
    focusMode: () => now().setFocusMode((on) => !on),
    setPortrait: () => now().setPage({ orientation: 'portrait' }),
    setLandscape: () => now().setPage({ orientation: 'landscape' }),
    draftAi: () => draftText(now().editor),
    rewriteAi: () => rewriteText(now().editor),
    async importDocx() {
      const waiting = setInterval(() => {
        // Nothing comes in while the file is still looked for.
        if (useAsked.getState().picking) return
        clearInterval(waiting)
        tell('Importing…', 'hourglass_empty')
      }, 1000)
      const answer = await ask('open the Word file', () => api.office.importDocx(!!now().onFileComments))
      clearInterval(waiting)
      const { editor, page: own, setPage, onImported, onFileComments } = now()
      if (!answer?.html || editor.isDestroyed) return
      const isFirst = !editor.state.doc.textContent.trim()
      // Before the words, which Undo takes back first.
      if (answer.page) {
        const { header, footer, ...page } = normalizePageSetup(answer.page)
        // A chapter that comes in leaves the book's own lines at the head and foot.
        const lines = { ...(header && (isFirst || !own.header) && { header }), ...(footer && (isFirst || !own.footer) && { footer }) }
        const next = normalizePageSetup({ ...own, ...page, ...lines })
        if (JSON.stringify(next) !== JSON.stringify(normalizePageSetup(own))) setPage({ ...page, ...lines })
      }
      const { doc, selection } = editor.state
      const behind = doc.content.size - selection.to
      insertImported(editor, sanitizeHtml(answer.html))
      const place = { from: selection.from, to: editor.state.doc.content.size - behind }
      // The pages that end above push its beginning out of sight.
      const stop = watchPages(editor, () => {
        stop()
        if (editor.state.selection.from <= place.to) editor.commands.scrollIntoView()
      })
      void storePictures(editor)
      // A chapter that comes in names no book.
      if (isFirst) onImported(answer.fileName ?? '')
      if (answer.comments?.length) await onFileComments?.(answer.comments, place)
      tell(`Imported. Word styling is approximated, not pixel-perfect.${tellNotKept(answer.notKept)}`, 'check_circle')
    },
    exportDocx: exportAs('save the Word file', async (input) => {
      const { editor, threads } = now()
      const marked = markComments(editor.state, threads)
      const left = threads.length - (marked?.comments.length ?? 0)
      const notKept = left ? counted(left, 'comment whose words were not found', 'comments whose words were not found') : undefined
      if (!marked) return { ...(await api.office.exportDocx(input)), notKept }
      const html = await withTables(withSnippetTexts(editorMarkup(editor, marked.doc), editor.view.dom))
      return { ...(await api.office.exportDocx({ ...input, html, comments: marked.comments })), notKept }
    }),
    exportPdf: exportAs('save the PDF', (input) => api.office.exportPdf(input)),
    exportHtml: exportAs('save the web page', async (input) => {
      const html = await markupForOthers(input.html)
      return html === null ? { ok: false } : api.office.exportHtml({ ...input, html })
    }),
    shortcuts: () => now().setDialog('shortcuts'),
    paste: () => pasteIntoDoc(now().editor),
    dialog: (name) => now().setDialog(name),
    setPageView: (on) => now().setPageView(on),
  }
}

/** Its paragraphs stay paragraphs of their own: a heading that ran on from the words before it would be none. */
function insertBetween(editor: Editor, content: Fragment): void {
  const tr = editor.state.tr.deleteSelection()
  const { $from } = tr.selection
  let at = $from.pos
  if ($from.parent.isTextblock) {
    if ($from.parentOffset === $from.parent.content.size) at = $from.after()
    else if (!$from.parentOffset) at = $from.before()
    else at = tr.split(at).mapping.map($from.pos) - 1
  }
  tr.insert(at, content)
  tr.setSelection(Selection.near(tr.doc.resolve(at + content.size), -1))
  editor.view.dispatch(tr.scrollIntoView())
}

/** What is pasted into an empty paragraph takes over its side and its kind: an imported title has its own. */
export function insertImported(editor: Editor, html: string): void {
  editor.view.focus()
  const { empty, $from } = editor.state.selection
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  // Its tabs are part of its look.
  const { content } = NodeParser.fromSchema(editor.schema).parse(body, { preserveWhitespace: true })
  if (!empty || !$from.parent.isTextblock || $from.parent.content.size) {
    insertBetween(editor, content)
    return
  }
  const [from, to] = [$from.before(), $from.after()]
  editor
    .chain()
    .insertContentAt({ from, to }, content, { updateSelection: false })
    .setTextSelection(from + 1)
    .scrollIntoView()
    .run()
}

/** For the menu, which has no event to read from. */
export async function pasteIntoDoc(editor: Editor): Promise<void> {
  if (!editor.isEditable) return
  const input = await readSystemClipboard()
  const { html, text, pictures: files } = input
  if (editor.isDestroyed) return
  editor.view.focus()
  if (takeLargeTable(editor, input) || takeOwnInput(editor, input)) return
  if (html) {
    const before = picturesIn(editor)
    editor.view.pasteHTML(sanitizeHtml(html))
    void storePictures(editor, before)
  } else if (text) pasteWords(editor, text)
  else if (files.length) await insertPictures(editor, files)
}
