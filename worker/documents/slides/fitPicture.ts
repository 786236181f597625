// A picture as it lies in its box: whole with room around it, or cut to the box. PowerPoint would stretch it.
import sharp from 'sharp'
import { isCropped } from '../../../shared/slides/paint.ts'
import type { Box, ImageElement } from '../../../shared/slides/types.ts'
import { type OfficePicture, readPicture, type StoredPictures } from '../pictures.ts'

export interface FittedPicture {
  type: 'png' | 'jpeg' | 'gif'
  data: Uint8Array
  box: Box
}

interface Part {
  left: number
  top: number
  width: number
  height: number
}

/** The part of the picture that shows, in its own pixels. */
function shownPart({ width, height }: OfficePicture, { crop, fit, w, h }: ImageElement): Part | null {
  if (isCropped(crop)) {
    const left = Math.min(width - 1, Math.round(crop.l * width))
    const top = Math.min(height - 1, Math.round(crop.t * height))
    const rest = { width: Math.round((1 - crop.l - crop.r) * width), height: Math.round((1 - crop.t - crop.b) * height) }
    return { left, top, width: Math.max(1, Math.min(rest.width, width - left)), height: Math.max(1, Math.min(rest.height, height - top)) }
  }
  if (fit !== 'cover') return null
  const scale = Math.min(width / w, height / h)
  const [wide, high] = [Math.max(1, Math.round(w * scale)), Math.max(1, Math.round(h * scale))]
  return { left: Math.floor((width - wide) / 2), top: Math.floor((height - high) / 2), width: wide, height: high }
}

const corners = (width: number, height: number, radius: number) =>
  Buffer.from(`<svg width="${width}" height="${height}"><rect width="${width}" height="${height}" rx="${radius}" ry="${radius}"/></svg>`)

export async function fitPicture(element: ImageElement, files: StoredPictures): Promise<FittedPicture | null> {
  const { x, y, w, h, fit = 'contain', cornerRadius = 0 } = element
  const picture = await readPicture(element.src, files).catch(() => null)
  if (!picture || w <= 0 || h <= 0) return null
  const part = shownPart(picture, element)
  const { width, height } = part ?? picture
  const isWhole = !part && fit === 'contain'
  const scale = Math.min(w / width, h / height)
  const box = isWhole
    ? { x: x + (w - width * scale) / 2, y: y + (h - height * scale) / 2, w: width * scale, h: height * scale }
    : { x, y, w, h }
  if (!part && !cornerRadius) return { type: picture.type === 'jpg' ? 'jpeg' : picture.type, data: picture.data, box }
  const cut = part ? await sharp(picture.data).extract(part).png().toBuffer() : picture.data
  const radius = (cornerRadius * width) / box.w
  const round = cornerRadius ? sharp(cut).composite([{ input: corners(width, height, radius), blend: 'dest-in' }]) : sharp(cut)
  return { type: 'png', data: await round.png().toBuffer(), box }
}
