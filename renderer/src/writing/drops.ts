// What is dropped into a document from elsewhere in the window: entries of Files, work widgets, kinds from the catalogue.
import type { Editor, JSONContent } from '@tiptap/core'
import { decodeText } from '../../../shared/decodeText.ts'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../shared/interchange/fileDrag.ts'
import { officeDocType } from '../../../shared/officeFiles.ts'
import { toWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { isCatalogueDrag, resolveDroppedEmbed } from '../editorKit/index.ts'
import { api } from '../lib/api/index.ts'
import { tellNotKept } from '../lib/documents/imported.ts'
import { officeSourceOf } from '../lib/documents/officeFiles.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { insertOffer } from '../lib/pastePayload/insertOffer.ts'
import { textTarget } from '../lib/pastePayload/intoText.ts'
import { storeNodePictures } from '../lib/pastePayload/storePictures.ts'
import { besideWords, isInWord, outsideWord } from '../lib/richText/besideWords.ts'
import { prepareTree } from '../lib/richText/body.ts'
import { takeLargeForms } from './pasteLargeTable.ts'
import { pasteWords } from './pasteText.ts'

const MOST_TEXT = 2 * 1024 * 1024
const isFilesDrag = (data: DataTransfer | null) => !!data?.types.includes(FILE_DRAG_TYPE)

/** True when the drag is for this document, which then also says what a drop would do. */
export function acceptDrag(editor: Editor, event: DragEvent): boolean {
  const { dataTransfer } = event
  if (!dataTransfer || !(isFilesDrag(dataTransfer) || isCatalogueDrag(dataTransfer))) return false
  event.preventDefault()
  dataTransfer.dropEffect = editor.isEditable ? 'copy' : 'none'
  return true
}

/** The text of a Word file where it was dropped. */
async function insertWordFile(editor: Editor, file: File, at: number | undefined): Promise<void> {
  const read = await api.office.read(await officeSourceOf(file))
  if (!read.ok) return void showNotice({ text: read.error, icon: 'warning' }, 8000)
  if (read.docType !== 'doc') return
  const { htmlToNodes } = await import('../lib/pastePayload/htmlNodes.ts')
  const { nodes } = await storeNodePictures(htmlToNodes(read.html, { keepEmpty: true }))
  if (editor.isDestroyed) return
  const content = prepareTree({ type: 'doc', content: nodes as JSONContent[] }, editor.schema).content ?? []
  editor.commands.insertContentAt(outsideWord(editor.state.doc, at ?? editor.state.selection.to), content)
  if (read.notKept) showNotice({ text: `“${file.name}” is in the text.${tellNotKept(read.notKept)}`, icon: 'info' }, 10_000)
}

/** Text files from the computer become text. Whatever else is dropped gets an answer instead of vanishing. */
export function takeTexts(editor: Editor, data: DataTransfer | null, at?: number): boolean {
  const files = [...(data?.files ?? [])]
  // A picture dragged from a page comes as a file too, beside the markup that is meant.
  if (!files.length || !editor.isEditable || data?.getData('text/html') || data?.getData('text/plain')) return false
  const isText = (file: File) => file.type.startsWith('text/') || /\.(?:txt|md|markdown)$/i.test(file.name)
  const texts = files.filter((file) => isText(file) && file.size <= MOST_TEXT)
  void Promise.all(texts.map(async (file) => decodeText(new Uint8Array(await file.arrayBuffer())))).then((read) => {
    if (editor.isDestroyed || !read.length) return
    editor.view.focus()
    const words = read.join('\n\n')
    const { doc } = editor.state
    if (at !== undefined) editor.commands.setTextSelection(Math.min(at, doc.content.size))
    if (at !== undefined && isInWord(doc, at) && words.trim().includes('\n')) {
      // Its first and last line would go on in the halves of the word: it begins in a line of its own.
      const beside = besideWords(doc, at)
      const own = beside < at ? beside : beside + 2
      editor.chain().insertContentAt(beside, { type: 'paragraph' }).setTextSelection(own).run()
    }
    pasteWords(editor, words)
  })
  const words = files.filter(({ name }) => officeDocType(name) === 'doc')
  for (const file of words) void insertWordFile(editor, file, at)
  const other = files.find((file) => !texts.includes(file) && !words.includes(file))
  if (other)
    showNotice({ text: `“${other.name}” cannot stand in a document. Put it into Files and drag it from there.`, icon: 'info' }, 8000)
  return true
}

/** True when the drop was taken over from the editor. */
export function takeDrop(editor: Editor, event: DragEvent, documentId: string): boolean {
  const { dataTransfer: data, altKey } = event
  const place = editor.view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos
  const goThere = (isWidget: boolean) => {
    editor.view.focus()
    if (place === undefined) return
    editor.commands.setTextSelection(isWidget ? besideWords(editor.state.doc, place) : Math.min(place, editor.state.doc.content.size))
  }
  if (isFilesDrag(data)) {
    const read = parseFileDragPayload(data?.getData(FILE_DRAG_TYPE) ?? '')
    if (!read.ok) {
      if (read.reason) showNotice({ text: read.reason, icon: 'info' }, 8000)
      return true
    }
    const live = altKey ? [] : read.payload.refs.filter((ref) => ref.docType === 'widget' && ref.docId)
    const others = read.payload.refs.filter((ref) => !live.includes(ref))
    const target = { ownDocumentId: documentId, readOnly: !editor.isEditable, holdsLinks: true, alt: altKey }
    if (editor.isEditable) {
      goThere(live.length > 0)
      for (const { docId } of live) editor.commands.insertWidgetEmbed(toWidgetFileRef(docId ?? ''))
    }
    if (others.length || !editor.isEditable) {
      void import('../files/index.ts').then(({ applyDroppedItems }) =>
        applyDroppedItems(editor.isEditable ? others : read.payload.refs, target, async (forms, { name }) =>
          (await takeLargeForms(editor, forms, name)) ? { lossy: [] } : insertOffer({ forms }, { ...textTarget(editor), verb: 'drop' }),
        ),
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
    goThere(true)
    editor.commands.insertWidgetEmbed(reference)
  })
  return true
}
