// What is pasted or dropped into formatted text. Words are the editor's own work; pictures become stored files first.
import type { Editor, JSONContent } from '@tiptap/core'
import { useMemo } from 'react'
import { SNIPPET_KINDS } from '../../../../../shared/records/snippet.ts'
import { isDrawnCopy } from '../../../lib/pastePayload/clipboardForms.ts'
import { pictureInFile } from '../../../lib/pastePayload/drawMarkup.ts'
import { insertBody } from '../../../lib/pastePayload/insertOffer.ts'
import { hasManyCells, takeOwnCopy, takeOwnInput, textTarget } from '../../../lib/pastePayload/intoText.ts'
import { keepPlace } from '../../../lib/richText/keepPlace.ts'
import { picturesIn, storePictures } from '../../../lib/richText/storePictures.ts'
import { FILES_OFFERED, filesOfEvent } from '../../../lib/services/pastedFiles.ts'
import { sanitizeHtml } from '../../../lib/services/sanitizeHtml.ts'
import type { InsertTarget } from '../../../lib/widgetFrame/surroundings.ts'
import { isPicture, type Pasted, pastedFrom, plainTextOf, readClipboard, storeFile, tellRefusal } from '../../kit/pasted.ts'

/** Files, widgets, documents and connected apps are put down beside the text, by the desk. */
export const isDeskDrop = (data: DataTransfer | null): boolean =>
  !!data?.types.some((type) => type === 'Files' || type.startsWith('application/x-zv'))

async function insertPictures(editor: Editor, files: readonly File[]) {
  const place = keepPlace(editor)
  const pictures: JSONContent[] = []
  for (const file of files) {
    if (!(await pictureInFile(file))) {
      tellRefusal(`“${file.name}” could not be read as a picture.`)
      continue
    }
    const src = await storeFile(file)
    if (src) pictures.push({ type: 'image', attrs: { src, alt: file.name.replace(/\.\w+$/, '') } })
  }
  if (editor.isDestroyed) return tellRefusal(NOT_OPEN)
  // The caret goes behind them: a picture that stays selected is replaced by the next key.
  if (pictures.length) place.insert([...pictures, { type: 'paragraph' }])
  else place.end()
}

/** True when the files were taken; everything else is left to the editor. */
export function takePastedFiles(editor: Editor | null, data: DataTransfer | null): boolean {
  if (!editor) return false
  if (takeOwnCopy(editor, data)) return true
  const { text, html, files } = pastedFrom(data)
  if (html.includes('<img')) {
    const before = picturesIn(editor)
    setTimeout(() => void storePictures(editor, before))
  }
  // A picture copied on a web page brings its address along; words bring a picture of themselves.
  if (!files.length || plainTextOf({ text, html }).trim()) return false
  return takeFiles(editor, files)
}

function takeFiles(editor: Editor, files: readonly File[]): boolean {
  if (!editor.isEditable) return false
  const pictures = files.filter(isPicture)
  if (pictures.length < files.length) tellRefusal('Only pictures can go into this text. Drop other files on the desk.')
  if (pictures.length) void insertPictures(editor, pictures)
  return true
}

/** Files copied in the system's file manager are offered to whatever has the focus. */
export function takeOfferedFiles(editor: Editor): () => void {
  const onOffer = (event: Event) => {
    const files = filesOfEvent(event)?.map(({ name, mimeType, bytes }) => new File([new Uint8Array(bytes)], name, { type: mimeType }))
    if (files && takeFiles(editor, files)) event.preventDefault()
  }
  const { dom } = editor.view
  dom.addEventListener(FILES_OFFERED, onOffer)
  return () => dom.removeEventListener(FILES_OFFERED, onOffer)
}

/** Editors that somebody has been in: what comes by the menu goes where the caret was left, in the others behind the text. */
const entered = new WeakSet<Editor>()
export const noteEntered = (editor: Editor) => void entered.add(editor)

function goToPlace(editor: Editor) {
  const { lastChild, content } = editor.state.doc
  if (!entered.has(editor)) {
    const isOpenLine = lastChild?.type.name === 'paragraph' && !lastChild.childCount
    if (!isOpenLine) editor.commands.insertContentAt(content.size, { type: 'paragraph' })
    editor.commands.setTextSelection(editor.state.doc.content.size)
  }
  editor.view.focus()
}

const NOT_OPEN = 'This work widget is not open.'
const NOT_EDITABLE = 'This page is written for you, so nothing can be added to it.'

/** For the widget's menu, and for drops beside the text itself. */
export function useEditorInsertTarget(editor: Editor): InsertTarget {
  return useMemo(() => {
    const take = async ({ files, ...input }: Pasted) => {
      const { text, html } = input
      if (editor.isDestroyed) return tellRefusal(NOT_OPEN)
      if (!editor.isEditable) return tellRefusal(NOT_EDITABLE)
      const copied = { ...input, pictures: files.filter(isPicture) }
      if (isDrawnCopy(copied.own) || hasManyCells(copied)) {
        goToPlace(editor)
        return void takeOwnInput(editor, copied)
      }
      if (html) {
        goToPlace(editor)
        const before = picturesIn(editor)
        editor.view.pasteHTML(sanitizeHtml(html))
        return storePictures(editor, before)
      }
      if (text) {
        goToPlace(editor)
        return void editor.view.pasteText(text)
      }
      const pictures = files.filter(isPicture)
      if (!pictures.length) return tellRefusal('Nothing on the clipboard can go in here.')
      goToPlace(editor)
      return insertPictures(editor, pictures)
    }
    return {
      onPaste: async () => take(await readClipboard()),
      snippets: {
        accepts: SNIPPET_KINDS,
        async insert(body) {
          if (editor.isDestroyed || !editor.isEditable) return { ok: false, reason: editor.isDestroyed ? NOT_OPEN : NOT_EDITABLE }
          goToPlace(editor)
          const answer = await insertBody(body, textTarget(editor))
          return answer.ok ? { ok: true, ...(answer.lossy.length && { notice: answer.lossy.join(' ') }) } : answer
        },
      },
    }
  }, [editor])
}
