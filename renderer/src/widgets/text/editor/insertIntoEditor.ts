// What is pasted or dropped into formatted text. Words are the editor's own work; pictures become stored files first.
import type { Editor, JSONContent } from '@tiptap/core'
import { useMemo } from 'react'
import type { InsertTarget } from '../../../lib/widgetFrame/surroundings.ts'
import { isPicture, type Pasted, pastedFrom, readClipboard, storeFile, tellRefusal } from '../../kit/pasted.ts'

/** Files, widgets, documents and connected apps are put down beside the text, by the desk. */
export const isDeskDrop = (data: DataTransfer | null): boolean =>
  !!data?.types.some((type) => type === 'Files' || type.startsWith('application/x-zv'))

const isEmbedded = (src: unknown): src is string => typeof src === 'string' && /^(?:data|blob):/i.test(src)

/** Pictures that came along inside the text get a file of their own, or the text would carry their bytes with every save. */
async function storeEmbeddedPictures(editor: Editor) {
  const found = new Set<string>()
  editor.state.doc.descendants(({ type, attrs }) => {
    if (type.name === 'image' && isEmbedded(attrs.src)) found.add(attrs.src)
  })
  for (const src of found) {
    const blob = await fetch(src).then(
      (answer) => answer.blob(),
      () => null,
    )
    const address = blob && (await storeFile(new File([blob], 'Picture', { type: blob.type })))
    if (!address || editor.isDestroyed) continue
    const { tr, doc } = editor.state
    doc.descendants((node, at) => {
      if (node.type.name === 'image' && node.attrs.src === src) tr.setNodeMarkup(at, undefined, { ...node.attrs, src: address })
    })
    if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', false))
  }
}

async function insertPictures(editor: Editor, files: readonly File[]) {
  const pictures: JSONContent[] = []
  for (const file of files) {
    const src = await storeFile(file)
    if (src) pictures.push({ type: 'image', attrs: { src, alt: file.name.replace(/\.\w+$/, '') } })
  }
  if (editor.isDestroyed) return tellRefusal('This work widget is not open.')
  if (pictures.length) editor.chain().focus().insertContent(pictures).run()
}

/** True when the files were taken; everything else is left to the editor. */
export function takePastedFiles(editor: Editor | null, data: DataTransfer | null): boolean {
  if (!editor) return false
  const { text, html, files } = pastedFrom(data)
  if (html.includes('<img')) setTimeout(() => void storeEmbeddedPictures(editor))
  if (text || html || !files.length) return false
  const pictures = files.filter(isPicture)
  if (pictures.length < files.length) tellRefusal('Only pictures can go into this text. Drop other files on the desk.')
  void insertPictures(editor, pictures)
  return true
}

/** For the widget's menu, and for drops beside the text itself. */
export function useEditorInsertTarget(editor: Editor): InsertTarget {
  return useMemo(() => {
    const take = async ({ text, html, files }: Pasted) => {
      if (editor.isDestroyed) return tellRefusal('This work widget is not open.')
      if (!editor.isEditable) return tellRefusal('This page is written for you, so nothing can be added to it.')
      if (html) {
        editor.view.focus()
        editor.view.pasteHTML(html)
        return storeEmbeddedPictures(editor)
      }
      if (text) {
        editor.view.focus()
        return void editor.view.pasteText(text)
      }
      const pictures = files.filter(isPicture)
      if (!pictures.length) return tellRefusal('Nothing on the clipboard can go in here.')
      return insertPictures(editor, pictures)
    }
    return { onPaste: async () => take(await readClipboard()) }
  }, [editor])
}
