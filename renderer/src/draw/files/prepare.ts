// Any file on its way into a drawing: a picture, a page of a PDF, or the shapes of an SVG file.

import { bytesToBase64 } from '../../../../shared/draw/doc/base64.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { imageDimensions, type PictureType, sniffImageType } from '../../../../shared/draw/doc/pictureFiles.ts'
import type { PictureSize } from '../../../../shared/draw/doc/pictureSize.ts'
import type { DrawImage, DrawNode } from '../../../../shared/draw/doc/types.ts'
import { drawsTooMuch } from '../../../../shared/draw/import/growth.ts'
import { scaleDrawNode } from '../../../../shared/draw/ops/transform.ts'
import { copyWithFreshIds } from '../../../../shared/draw/ops/tree.ts'
import { api } from '../../lib/api/index.ts'
import type { PlaceItem } from '../core/placeQueue.ts'
import { importSvgBytes, MOST_FILE } from './readSvg.ts'

export interface DrawFile {
  name: string
  bytes: Uint8Array
}
export interface PrepareOptions {
  /** Of the drawing. */
  dpi: number | undefined
  /** The form in which the drawing is kept. */
  structure: 'v1' | 'v2'
  /** Of a PDF; they count from 1. */
  page?: number
}
export type Prepared = PlaceItem | { error: string }
export const isItem = (prepared: Prepared): prepared is PlaceItem => !('error' in prepared)

const MB = 1024 * 1024
const PAPER_DPI = 72
const messageOf = (error: unknown): string => (error instanceof Error && error.message) || 'it could not be read.'

function refusalFor(name: string): string {
  const extension = /\.([a-z\d]+)$/i.exec(name)?.[1]?.toLowerCase() ?? ''
  if (extension === 'eps' || extension === 'ps')
    return 'EPS needs a PostScript interpreter, which OmbrixDraw does not include; save it as PDF or SVG instead.'
  if (['tif', 'tiff', 'psd', 'heic'].includes(extension))
    return `${extension.toUpperCase()} files cannot be shown here; save it as PNG or JPEG instead.`
  if (extension === 'ai') return 'this Illustrator file was saved without PDF compatibility, so nothing in it can be read.'
  return 'it is not an image, SVG or PDF file OmbrixDraw can place.'
}

/** One picture, which fills the box it is given. */
function pictureItem(name: string, label: string, dataUrl: string, size: { w: number; h: number }, pixels: PictureSize): PlaceItem {
  return {
    name,
    label,
    size,
    preview: dataUrl,
    make(box) {
      const id = 'placed'
      const image: DrawImage = { id: drawId('img'), type: 'image', ...box, assetId: id, name: name.replace(/\.[^.]+$/, ''), alt: '' }
      return { nodes: [image], assets: { [id]: { dataUrl, w: pixels.w, h: pixels.h } } }
    },
  }
}

const MIMES: Partial<Record<PictureType, string>> = { jpeg: 'image/jpeg' }
/** With a resolution of its own a picture keeps its size on paper; without one a pixel is a unit. */
const naturalSize = ({ h, ppi, w }: PictureSize, dpi: number | undefined) => {
  const by = ppi && dpi && ppi > PAPER_DPI ? dpi / ppi : 1
  return { w: Math.max(1, w * by), h: Math.max(1, h * by) }
}

async function preparePdf({ bytes, name }: DrawFile, { dpi, page = 1 }: PrepareOptions): Promise<Prepared> {
  const answer = await api.draw.pdfPage({ bytes, page })
  if (!answer.ok) return { error: `${name}: ${answer.error || 'the PDF could not be rendered.'}` }
  const { dataUrl, h, pages, w } = answer
  const by = dpi && dpi > 0 ? dpi / PAPER_DPI : 1
  const isIllustration = /\.ai$/i.test(name)
  const label = pages > 1 ? `PDF page ${page} of ${pages}` : isIllustration ? 'Illustrator file' : 'PDF page'
  const head = Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(',') + 1, dataUrl.indexOf(',') + 65)), (sign) => sign.charCodeAt(0))
  // Large pages are drawn smaller than twice their size.
  const pixels = imageDimensions(head, 'png') ?? { w: Math.round(2 * w), h: Math.round(2 * h) }
  const report = isIllustration
    ? `${name} was placed as an image of its PDF-compatible content: Illustrator's own editing data is a private format that cannot be read.`
    : `${name} was placed as an image of page ${page}; PDF artwork is not editable here yet.`
  return { ...pictureItem(name, label, dataUrl, { w: w * by, h: h * by }, pixels), report: [report] }
}

/** It follows the pointer: beyond this the outline must do. */
const MOST_PREVIEW = 2 * MB
async function prepareSvg({ bytes, name }: DrawFile, isPacked: boolean, structure: PrepareOptions['structure']): Promise<Prepared> {
  const { result, text } = await importSvgBytes(bytes, isPacked, { mode: 'import', structure })
  const { assets, height: h, layers, report, width: w } = result
  const nodes = layers.flatMap((layer) => layer.nodes)
  const lines = report.lines()
  if (!nodes.length) return { error: `${name}: ${[report.summary, ...lines].join(' ')}` }
  return {
    name,
    label: 'SVG',
    size: { w, h },
    ...(text.length < MOST_PREVIEW && !drawsTooMuch(text) && { preview: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(text)}` }),
    ...(lines.length && { report: [report.summary, ...lines] }),
    make(box) {
      const by = w > 0 ? box.w / w : 1
      const children = nodes.map((node): DrawNode => scaleDrawNode(copyWithFreshIds(node), by, box.x, box.y))
      if (structure === 'v1') return { nodes: children, assets }
      return { nodes: [{ id: drawId('grp'), type: 'group', name: name.replace(/\.svgz?$/i, ''), children }], assets }
    },
  }
}

export async function prepareDrawFile(file: DrawFile, options: PrepareOptions): Promise<Prepared> {
  const { bytes, name } = file
  if (bytes.length > MOST_FILE) return { error: `${name} is larger than ${Math.round(MOST_FILE / MB)} MB.` }
  try {
    const type = sniffImageType(bytes, name)
    if (!type) return { error: `${name}: ${refusalFor(name)}` }
    if (type === 'pdf') return await preparePdf(file, options)
    if (type === 'svg' || type === 'svgz') return await prepareSvg(file, type === 'svgz', options.structure)
    const pixels = imageDimensions(bytes, type)
    if (!pixels) return { error: `${name}: the image header could not be read.` }
    const dataUrl = `data:${MIMES[type] ?? `image/${type}`};base64,${bytesToBase64(bytes)}`
    return pictureItem(name, 'image', dataUrl, naturalSize(pixels, options.dpi), pixels)
  } catch (error) {
    return { error: `${name}: ${messageOf(error)}` }
  }
}
/** One after the other, so that only one file is unpacked at a time. */
export async function prepareFiles(files: Iterable<DrawFile>, options: PrepareOptions): Promise<{ items: PlaceItem[]; errors: string[] }> {
  const items: PlaceItem[] = []
  const errors: string[] = []
  for (const file of files) {
    const made = await prepareDrawFile(file, options)
    if (isItem(made)) items.push(made)
    else errors.push(made.error)
  }
  return { items, errors }
}
