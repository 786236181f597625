// The pictures of a drawing: each is held once, as a data URL, under an id made from its content.
import { sha256 } from '@noble/hashes/sha2.js'
import { isObject } from '../../records/common.ts'
import { isSafeDrawId } from './ids.ts'
import type { DrawAsset } from './types.ts'
import { isNumber } from './values.ts'

export type DrawAssets = Readonly<Record<string, DrawAsset>>

const DRAW_IMAGE_SRC = /^data:image\/(?:png|jpeg|jpg|gif|webp|avif|bmp|svg\+xml)[;,]/i
const MIME = /^[a-z]+\/[a-z\d.+-]+$/i
const ID_CACHE_MAX = 64
/** Remembered pictures together: a long painting session would otherwise keep gigabytes. */
const CACHED_CHARACTERS = 64_000_000

/** Pictures come from the drawing itself, never from the network or a file. The test reads only the start, so what follows is escaped wherever it is written. */
export const isDrawImageSrc = (value: unknown): value is string => typeof value === 'string' && DRAW_IMAGE_SRC.test(value.slice(0, 40))

const inPlainWords = (text: string): string =>
  Array.from(sha256(new TextEncoder().encode(text)), (byte) => byte.toString(16).padStart(2, '0')).join('')
let hash = inPlainWords

/** Whoever has a faster SHA-256 at hand lends it. */
export function provideSha256(faster: (text: string) => string): void {
  hash = faster
}
export const sha256Hex = (text: string): string => hash(text)

const idOf = new Map<string, string>()
let remembered = 0
export function assetIdFor(dataUrl: string): string {
  const known = idOf.get(dataUrl)
  if (known) return known
  const id = `asset-${sha256Hex(dataUrl).slice(0, 32)}`
  idOf.set(dataUrl, id)
  remembered += dataUrl.length
  for (const oldest of idOf.keys()) {
    if (idOf.size <= ID_CACHE_MAX && remembered <= CACHED_CHARACTERS) break
    idOf.delete(oldest)
    remembered -= oldest.length
  }
  return id
}

export const dataUrlMime = (dataUrl: string): string =>
  /^data:([^;,]+)[;,]/i.exec(dataUrl.slice(0, 200))?.[1]?.toLowerCase() ?? 'application/octet-stream'

/** The same map when the picture is there already. */
export function putAsset(assets: DrawAssets, dataUrl: string, size?: { w: number; h: number }): { assets: DrawAssets; id: string } {
  const id = assetIdFor(dataUrl)
  if (Object.hasOwn(assets, id)) return { assets, id }
  const asset: DrawAsset = { mime: dataUrlMime(dataUrl), dataUrl, ...(size && { w: size.w, h: size.h }) }
  return { assets: { ...assets, [id]: asset }, id }
}

export function assetSrc(assets: DrawAssets, id: string | undefined): string | undefined {
  const dataUrl = id !== undefined && Object.hasOwn(assets, id) ? assets[id]?.dataUrl : undefined
  return isDrawImageSrc(dataUrl) ? dataUrl : undefined
}

export function normAssets(raw: unknown): DrawAssets {
  if (!isObject(raw)) return {}
  const kept: [string, DrawAsset][] = []
  for (const [id, entry] of Object.entries(raw)) {
    if (!isSafeDrawId(id) || !isObject(entry) || !isDrawImageSrc(entry.dataUrl)) continue
    const { dataUrl, w, h } = entry
    const mime = typeof entry.mime === 'string' && MIME.test(entry.mime) ? entry.mime : 'application/octet-stream'
    const hasSize = isNumber(w) && isNumber(h) && w > 0 && h > 0
    kept.push([id, { mime, dataUrl, ...(hasSize && { w: Math.round(w), h: Math.round(h) }) }])
  }
  return Object.fromEntries(kept)
}
