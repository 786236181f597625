// Pictures on their way into a document: each becomes a stored file, and the text keeps only its address.
import type { Editor, JSONContent } from '@tiptap/core'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { pictureInFile } from '../lib/pastePayload/drawMarkup.ts'
import { askForText } from '../lib/prompt/prompts.ts'
import { besideWords } from '../lib/richText/besideWords.ts'
import { keepPlace } from '../lib/richText/keepPlace.ts'
import { showPicture } from '../lib/richText/showPicture.ts'
import { picturesIn, storePictures } from '../lib/richText/storePictures.ts'
import { isWritingOn } from '../lib/writingOn.ts'

const isPicture = (file: File) => file.type.startsWith('image/')

async function store(file: File): Promise<JSONContent | null> {
  if (!(await pictureInFile(file))) {
    showNotice({ text: `“${file.name}” could not be read as a picture, so it was not inserted.`, icon: 'warning' }, 8000)
    return null
  }
  try {
    const buffer = new Uint8Array(await file.arrayBuffer())
    const { id } = await api.files.ingestBuffer({ buffer, originalName: file.name || 'Picture', mimeType: file.type })
    return { type: 'image', attrs: { src: `zv-file://${id}`, alt: file.name.replace(/\.\w+$/, '') } }
  } catch (error) {
    console.error('[docs] a picture could not be stored', error)
    showNotice({ text: `"${file.name || 'The picture'}" could not be stored, so it was not inserted.`, icon: 'warning' }, 8000)
    return null
  }
}

export async function insertPictures(editor: Editor, files: readonly File[], at?: number): Promise<void> {
  const place = keepPlace(editor)
  const pictures = (await Promise.all(files.filter(isPicture).map(store))).filter((picture) => picture !== null)
  if (!pictures.length || editor.isDestroyed) return place.end()
  // The cursor goes behind them: a picture that stays selected is replaced by the next key.
  const content = [...pictures, { type: 'paragraph' }]
  if (at === undefined) place.insert(content)
  else {
    place.end()
    editor.chain().focus().insertContentAt(besideWords(editor.state.doc, at), content).run()
  }
  if (!isWritingOn()) showPicture(editor, String(pictures.at(-1)?.attrs?.src))
}

/** True when the data held pictures and nothing to read; the editor takes everything else itself. */
export function takePictures(editor: Editor, data: DataTransfer | null, at?: number): boolean {
  if (!data || !editor.isEditable) return false
  if (data.getData('text/html').includes('<img')) {
    const before = picturesIn(editor)
    setTimeout(() => void storePictures(editor, before))
  }
  const files = [...data.files].filter(isPicture)
  if (!files.length || data.getData('text/plain') || data.getData('text/html')) return false
  void insertPictures(editor, files, at)
  return true
}

/** The picture at a place that the page names, which may be behind it. */
export function pictureAt(editor: Editor, at: number) {
  for (const position of [at, at - 1]) {
    const node = position >= 0 ? editor.state.doc.nodeAt(position) : null
    if (node?.type.name === 'image') return { node, position }
  }
  return null
}

/** What a picture shows, for those who cannot see it. */
export async function describePicture(editor: Editor, at: number): Promise<void> {
  const find = () => pictureAt(editor, at)
  const initial = String(find()?.node.attrs.alt ?? '')
  const alt = await askForText({ title: 'Describe this picture', label: 'Screen readers say it.', initial, confirmLabel: 'Save' })
  const found = alt === null || editor.isDestroyed ? null : find()
  if (found) editor.view.dispatch(editor.state.tr.setNodeMarkup(found.position, undefined, { ...found.node.attrs, alt }))
}

/** Lets the user choose pictures from the computer. */
export function choosePictures(): Promise<File[]> {
  return new Promise((done) => {
    const input = document.createElement('input')
    Object.assign(input, { type: 'file', accept: 'image/*', multiple: true })
    input.addEventListener('change', () => done([...(input.files ?? [])]))
    input.addEventListener('cancel', () => done([]))
    input.click()
  })
}
