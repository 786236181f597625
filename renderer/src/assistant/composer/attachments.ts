// Pictures and documents that go with a message: which are taken, and how they are made ready.
import type { ChatAttachment, ChatImage } from '../../../../shared/assistant/types.ts'
import { api } from '../../lib/api/index.ts'
import { dataAddressOf } from '../../lib/link/dataAddressOf.ts'

export type ComposerAttachment = { id: string; name: string } & (
  | { kind: 'image' | 'file'; status: 'reading' }
  | { kind: 'image' | 'file' | 'other'; status: 'error'; error: string }
  | { kind: 'image'; status: 'ready'; image: ChatImage; thumb: string }
  | { kind: 'file'; status: 'ready'; attachment: ChatAttachment; fileId: string }
)

const MOST = { image: 5, file: 5 } as const
const MOST_BYTES = 5 * 1024 * 1024
const EDGE = 1568
const THUMB = 96

const DOCUMENTS = /\.(?:pdf|docx?|xlsx?|txt|md|markdown|csv|tsv|json|ya?ml|log|xml|html?|css|js|ts|sql|rtf)$/i
const DOCUMENT_TYPES =
  /^(?:text\/|application\/(?:pdf|json|msword|rtf|vnd\.(?:openxmlformats-officedocument\.(?:wordprocessingml|spreadsheetml)|ms-excel)))/i

export function classOfFile({ name, type }: Pick<File, 'name' | 'type'>): 'image' | 'file' | null {
  // A drawing of vectors is text to the model, and no bitmap.
  if (/^image\/(?!svg)/i.test(type) || (!type && /\.(?:png|jpe?g|gif|webp|bmp|avif)$/i.test(name))) return 'image'
  return DOCUMENT_TYPES.test(type) || DOCUMENTS.test(name) ? 'file' : null
}

/** A sentence, or null when the file is taken. */
export function attachmentRefusal(
  file: Pick<File, 'name' | 'type'>,
  tray: readonly Pick<ComposerAttachment, 'kind' | 'status'>[],
): string | null {
  const kind = classOfFile(file)
  if (!kind) return `The assistant cannot read “${file.name}”: attach a picture, a PDF, a Word or Excel file, or text.`
  const there = tray.filter((one) => one.kind === kind && one.status !== 'error').length
  if (there < MOST[kind]) return null
  return `At most ${MOST[kind]} ${kind === 'image' ? 'pictures' : 'documents'} can go with one message.`
}

function draw(bitmap: ImageBitmap, edge: number, ground?: string): OffscreenCanvas {
  const scale = Math.min(1, edge / Math.max(bitmap.width, bitmap.height))
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(bitmap.width * scale)), Math.max(1, Math.round(bitmap.height * scale)))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No canvas')
  if (ground) {
    context.fillStyle = ground
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  return canvas
}

export async function preparePicture(file: File): Promise<{ image: ChatImage; thumb: string }> {
  const bitmap = await createImageBitmap(file).catch(() => null)
  if (!bitmap) throw new Error(`“${file.name}” is not a picture Ombrix can read.`)
  try {
    // What shines through is white on paper, and would be black in a JPEG.
    const encode = (type: string, quality: number) =>
      draw(bitmap, EDGE, type === 'image/jpeg' ? 'white' : undefined).convertToBlob({ type, quality })
    let blob = await encode(file.type === 'image/jpeg' ? 'image/jpeg' : 'image/png', 0.9)
    if (blob.size > MOST_BYTES) blob = await encode('image/jpeg', 0.82)
    if (blob.size > MOST_BYTES) throw new Error(`“${file.name}” is too detailed to send (over 5 MB even scaled down).`)
    const data = (await dataAddressOf(blob)).replace(/^[^,]*,/, '')
    const thumb = await dataAddressOf(await draw(bitmap, THUMB).convertToBlob({ type: 'image/png' }))
    return { image: { mediaType: blob.type, data, name: file.name }, thumb }
  } finally {
    bitmap.close()
  }
}

export async function prepareDocument(file: File): Promise<{ fileId: string; attachment: ChatAttachment }> {
  const { id } = await api.files.ingestBuffer({
    buffer: new Uint8Array(await file.arrayBuffer()),
    originalName: file.name,
    mimeType: file.type || 'application/octet-stream',
  })
  const text = (await api.files.extractText(id))?.trim()
  if (!text) throw new Error(`Ombrix found no text it could read in “${file.name}”.`)
  return { fileId: id, attachment: { widgetId: `composer-file:${id}`, kind: 'file', title: file.name, source: file.name, text } }
}

export function attachedLine(names: readonly string[]): string {
  return `Attached: ${names.join(', ')}`
}
