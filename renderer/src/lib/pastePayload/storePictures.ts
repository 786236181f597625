// Pictures that come inside what is pasted become stored files, so that no content carries megabytes of text with it.
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { api } from '../api/index.ts'
import { fetchPicture, isForeign } from '../heldPictures/heldPictures.ts'
import type { Picture } from './deskPlan.ts'
import { drawAsPixels, holdsMarkup } from './drawMarkup.ts'

const EXTENSIONS: Readonly<Record<string, string>> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/svg+xml': 'svg',
  'image/bmp': 'bmp',
  'image/avif': 'avif',
}
const isStoredId = (id: unknown): id is string => typeof id === 'string' && /^[\w-]{8,}$/.test(id)
const isDataAddress = (address: string) => /^data:/i.test(address)

/** Null for text that is no data address or does not decode. */
export function parseDataUrl(text: string): { bytes: Uint8Array; mime: string } | null {
  const comma = text.indexOf(',')
  if (!isDataAddress(text) || comma < 0) return null
  const [mime = '', ...parameters] = text.slice(5, comma).split(';')
  const data = text.slice(comma + 1)
  const isBase64 = parameters.some((parameter) => parameter.trim().toLowerCase() === 'base64')
  try {
    const bytes = isBase64
      ? Uint8Array.from(atob(data.replace(/\s+/g, '')), (character) => character.charCodeAt(0))
      : new TextEncoder().encode(decodeURIComponent(data))
    return { bytes, mime: mime.trim().toLowerCase() || 'text/plain' }
  } catch {
    return null
  }
}

const baseName = (alt: string) =>
  alt
    .replace(/[^\p{L}\p{N} _-]/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 60) || 'Picture'

/** The address to keep; null when the picture could not be stored. */
export async function storePictureSource(src: string, alt = '', fileId?: unknown): Promise<string | null> {
  if (isStoredId(fileId)) return `zv-file://${fileId}`
  if (!isDataAddress(src)) return src
  const data = parseDataUrl((holdsMarkup(src) && (await drawAsPixels(src))) || src)
  if (!data?.mime.startsWith('image/')) return null
  const originalName = `${baseName(alt)}.${EXTENSIONS[data.mime] ?? 'img'}`
  try {
    const { id } = await api.files.ingestBuffer({ buffer: data.bytes, originalName, mimeType: data.mime })
    return id ? `zv-file://${id}` : null
  } catch {
    return null
  }
}

export async function storePicture(picture: Picture): Promise<{ src: string; alt: string } | null> {
  const [src, alt, fileId] =
    'svg' in picture
      ? [`data:image/svg+xml;charset=utf-8,${encodeURIComponent(picture.svg.svg)}`, `Picture from ${picture.svg.app}`, undefined]
      : [picture.src, picture.alt ?? '', picture.fileId]
  const stored = await storePictureSource(src, alt, fileId)
  return stored ? { src: stored, alt } : null
}

/** `unstored` pictures keep what they had. `fetches`: those of a web site too, which a paste asks for. */
export async function storeNodePictures(
  nodes: readonly DocNode[],
  { fetches = false } = {},
): Promise<{ nodes: DocNode[]; unstored: number }> {
  let unstored = 0
  const visit = async (node: DocNode): Promise<DocNode> => {
    const content = node.content && (await Promise.all(node.content.map(visit)))
    const copy = { ...node, ...(content && { content }) }
    if (node.type !== 'image' || !node.attrs) return copy
    const { fileId, ...attrs } = node.attrs
    const src = String(attrs.src ?? '')
    const stored = fetches && isForeign(src) ? await fetchPicture(src) : await storePictureSource(src, String(attrs.alt ?? ''), fileId)
    if (!stored) unstored++
    return { ...copy, attrs: { ...attrs, src: stored ?? src } }
  }
  return { nodes: await Promise.all(nodes.map(visit)), unstored }
}

export async function storeMarkdownPictures(markdown: string): Promise<{ markdown: string; failed: number }> {
  const pictures = /!\[([^\]]*)\]\(\s*(data:[^)\s]+)\s*\)/g
  const stored = new Map<string, string | null>()
  for (const [, alt = '', src = ''] of markdown.matchAll(pictures))
    if (!stored.has(src)) stored.set(src, await storePictureSource(src, alt))
  const next = markdown.replace(pictures, (whole, alt: string, src: string) => (stored.get(src) ? `![${alt}](${stored.get(src)})` : whole))
  return { markdown: next, failed: [...stored.values()].filter((address) => !address).length }
}
