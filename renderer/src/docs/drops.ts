// What is dropped into a document from elsewhere in the window: entries of Files, work widgets, kinds from the catalogue.
import type { Editor, JSONContent } from '@tiptap/core'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../shared/interchange/fileDrag.ts'
import type { ClipboardForm } from '../../../shared/interchange/forms.ts'
import { pickBestForm } from '../../../shared/interchange/forms.ts'
import { toWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { storeNodePictures, storePictureSource } from '../lib/pastePayload/storePictures.ts'
import { isCatalogueDrag, resolveDroppedEmbed } from '../office/index.ts'

const isFilesDrag = (data: DataTransfer | null) => !!data?.types.includes(FILE_DRAG_TYPE)

/** True when the drag is for this document, which then also says what a drop would do. */
export function acceptDrag(editor: Editor, event: DragEvent): boolean {
  const { dataTransfer } = event
  if (!dataTransfer || !(isFilesDrag(dataTransfer) || isCatalogueDrag(dataTransfer))) return false
  event.preventDefault()
  dataTransfer.dropEffect = editor.isEditable ? 'copy' : 'none'
  return true
}

/** Puts the best form that a document can hold at the cursor. */
async function insertForms(editor: Editor, forms: readonly ClipboardForm[]): Promise<boolean> {
  const best = pickBestForm(forms, ['docNodes', 'image', 'svg', 'markdown', 'text', 'link'])
  if (!best || editor.isDestroyed) return false
  if (best.kind === 'docNodes') {
    const { nodes } = await storeNodePictures(best.value)
    return !editor.isDestroyed && editor.commands.insertContent(nodes as JSONContent[])
  }
  if (best.kind === 'image' || best.kind === 'svg') {
    const given = best.kind === 'image' ? best.value.src : `data:image/svg+xml;charset=utf-8,${encodeURIComponent(best.value.svg)}`
    const alt = best.kind === 'image' ? (best.value.alt ?? '') : `Picture from ${best.value.app}`
    const src = await storePictureSource(given, alt, best.kind === 'image' ? best.value.fileId : undefined)
    return !!src && !editor.isDestroyed && editor.commands.insertContent([{ type: 'image', attrs: { src, alt } }, { type: 'paragraph' }])
  }
  if (best.kind === 'link') {
    const { href, label } = best.value
    return editor.commands.insertContent({ type: 'text', text: label || href, marks: [{ type: 'link', attrs: { href } }] })
  }
  return editor.view.pasteText(best.value)
}

/** True when the drop was taken over from the editor. */
export function takeDrop(editor: Editor, event: DragEvent, documentId: string): boolean {
  const { dataTransfer: data, altKey } = event
  const place = editor.view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos
  const goThere = () => {
    editor.view.focus()
    if (place !== undefined) editor.commands.setTextSelection(Math.min(place, editor.state.doc.content.size))
  }
  if (isFilesDrag(data)) {
    const read = parseFileDragPayload(data?.getData(FILE_DRAG_TYPE) ?? '')
    if (!read.ok) {
      if (read.reason) showNotice({ text: read.reason, icon: 'info' }, 8000)
      return true
    }
    const live = altKey ? [] : read.payload.refs.filter((ref) => ref.docType === 'widget' && ref.docId)
    const others = read.payload.refs.filter((ref) => !live.includes(ref))
    const target = { ownDocumentId: documentId, readOnly: !editor.isEditable }
    if (editor.isEditable) {
      goThere()
      for (const { docId } of live) editor.commands.insertWidgetEmbed(toWidgetFileRef(docId ?? ''))
    }
    if (others.length || !editor.isEditable) {
      void import('../files/index.ts').then(({ applyDroppedItems }) =>
        applyDroppedItems(editor.isEditable ? others : read.payload.refs, target, (forms) => insertForms(editor, forms)),
      )
    }
    return true
  }
  if (!isCatalogueDrag(data)) return false
  if (!editor.isEditable) return true
  void resolveDroppedEmbed(data).then((reference) => {
    if (!reference || editor.isDestroyed) return
    if (reference === `doc:${documentId}`) {
      showNotice({ text: 'A document cannot be put into itself.', icon: 'info' }, 8000)
      return
    }
    goThere()
    editor.commands.insertWidgetEmbed(reference)
  })
  return true
}
