// Pictures that came with pasted text become stored files: their bytes would travel with every save, and those on somebody else's server
// would be gone with it. What was there before the paste is left alone, since nobody asked for it.
import type { Editor } from '@tiptap/core'
import { fetchPicture, isForeign } from '../heldPictures/heldPictures.ts'
import { storePictureSource } from '../pastePayload/storePictures.ts'

/** The addresses of all pictures in the text, with what they show. */
export function picturesIn(editor: Editor): Map<string, string> {
  const found = new Map<string, string>()
  editor.state.doc.descendants(({ type, attrs }) => {
    if (type.name === 'image') found.set(String(attrs.src ?? ''), attrs.alt ?? '')
  })
  return found
}

/** `before`: the pictures that the text had; without it only those are stored that bring their bytes along. */
export async function storePictures(editor: Editor, before?: ReadonlyMap<string, string>): Promise<void> {
  if (editor.isDestroyed) return
  for (const [src, alt] of picturesIn(editor)) {
    const isNew = before !== undefined && !before.has(src)
    const address = isForeign(src) ? isNew && (await fetchPicture(src)) : /^data:/i.test(src) && (await storePictureSource(src, alt))
    if (!address || editor.isDestroyed) continue
    const { tr, doc } = editor.state
    doc.descendants((node, at) => {
      if (node.type.name === 'image' && node.attrs.src === src) tr.setNodeMarkup(at, undefined, { ...node.attrs, src: address })
    })
    if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', false).setMeta('tracked', true))
  }
}
