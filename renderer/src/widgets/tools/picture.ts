// The picture of a widget as data, for the clipboard.
import { api } from '../../lib/api/index.ts'

const GONE = 'The picture is no longer in Files, so it could not be copied.'
const REFUSED = 'That website does not let its picture be copied from here. Open it in the browser to copy it.'
const UNREADABLE = 'The picture could not be read, so nothing was copied.'

/** Fails with a whole sentence. */
export async function readPictureBlob(address: string): Promise<Blob> {
  if (address.startsWith('data:')) {
    const answer = await fetch(address).catch(() => null)
    if (answer?.ok) return answer.blob()
    throw new Error(UNREADABLE)
  }
  const stored = /^zv-file:\/\/([\w-]+)/.exec(address)?.[1]
  if (stored) {
    const file = await api.files.read(stored)
    if (!file) throw new Error(GONE)
    return new Blob([file.buffer as BlobPart], { type: file.mimeType ?? 'image/png' })
  }
  if (!/^https?:/i.test(address)) throw new Error(UNREADABLE)
  const answer = await fetch(address).catch(() => null)
  if (!answer?.ok) throw new Error(REFUSED)
  return answer.blob()
}

/** The clipboard takes pictures as PNG alone. */
async function asPng(blob: Blob): Promise<Blob> {
  if (blob.type === 'image/png') return blob
  const bitmap = await createImageBitmap(blob)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0)
  bitmap.close()
  return canvas.convertToBlob({ type: 'image/png' })
}
export async function copyPicture(address: string): Promise<void> {
  const png = await asPng(await readPictureBlob(address))
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })])
}
