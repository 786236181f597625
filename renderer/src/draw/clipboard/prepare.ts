// What lies on the clipboard, as objects of a drawing: copied files first, then objects of a drawing, vectors, a picture, words.

import { isDrawImageSrc, putAsset } from '../../../../shared/draw/doc/assets.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import type { DrawImage, DrawNode, DrawText } from '../../../../shared/draw/doc/types.ts'
import { importSvgText, keepFallbacksAsVectors } from '../../../../shared/draw/import/importSvg.ts'
import type { DrawClipboardRead } from '../../../../shared/interchange/clipboardRead.ts'
import { DRAWING_KIND } from '../../../../shared/interchange/drawing.ts'
import type { ClipboardOffer } from '../../../../shared/interchange/forms.ts'
import { convertOfferTo } from '../../../../shared/interchange/paste/convert.ts'
import { provideVectorReader } from '../../../../shared/interchange/paste/toDraw.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import { measurePicture, pictureInside } from '../../lib/pastePayload/drawMarkup.ts'
import { drawStructure } from '../core/bodies.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { PlaceItem } from '../core/placeQueue.ts'
import { isItem, prepareDrawFile, prepareFiles } from '../files/prepare.ts'
import { parseXml } from '../files/readSvg.ts'
import type { PreparedPaste } from './insert.ts'
import { leftOut, parseDrawingPayload } from './payload.ts'
import { plainPictures } from './plainPictures.ts'

export type Preparation = PreparedPaste | { error: string }
const GAP = 20
const LARGEST = { w: 1200, h: 1200 }
const PASTED_SVG = 'Pasted SVG.svg'

/** Vectors of other editors come in as shapes. Without waiting for anything, so that a conversion stays one step. */
provideVectorReader((svg) => {
  const result = importSvgText(svg, parseXml, { mode: 'import', newId: drawId })
  const { pictured } = result.report
  const { assets, layers } = keepFallbacksAsVectors(result)
  return { objects: layers.flatMap(({ nodes }) => nodes), assets: { ...assets }, swatches: [], pictured }
})

const joined = (...notes: readonly (string | undefined)[]): { note?: string } => {
  const note = notes.filter(Boolean).join(' ')
  return note ? { note } : {}
}

/** Side by side. */
function partsOfItems(items: readonly PlaceItem[]): Pick<PreparedPaste, 'nodes' | 'assets' | 'swatches'> {
  let x = 0
  const nodes: DrawNode[] = []
  const assets: Record<string, { mime: string; dataUrl: string; w?: number; h?: number }> = {}
  for (const item of items) {
    const made = item.make({ x, y: 0, ...item.size })
    x += item.size.w + GAP
    // Each calls its picture by the same name.
    const names = new Map(
      Object.entries(made.assets).map(([name, { dataUrl, h, w }]) => {
        const put = putAsset({}, dataUrl, w && h ? { w, h } : undefined)
        Object.assign(assets, put.assets)
        return [name, put.id]
      }),
    )
    const named = (node: DrawNode): DrawNode => {
      if (node.type === 'group') return { ...node, children: node.children.map(named) }
      return node.type === 'image' ? { ...node, assetId: names.get(node.assetId) ?? node.assetId } : node
    }
    nodes.push(...made.nodes.map(named))
  }
  return { nodes, assets, swatches: [] }
}

function pictureNode(dataUrl: string, size: { w: number; h: number }): PreparedPaste {
  const by = Math.min(1, LARGEST.w / Math.max(1, size.w), LARGEST.h / Math.max(1, size.h))
  const { assets, id } = putAsset({}, dataUrl, size.w && size.h ? size : undefined)
  const side = (length: number) => Math.max(1, Math.round(length * by))
  const image: DrawImage = { id: drawId('obj'), type: 'image', x: 0, y: 0, w: side(size.w || 360), h: side(size.h || 280), assetId: id }
  return { nodes: [image], assets, swatches: [] }
}

const looksLikeSvg = (text: string | undefined): boolean =>
  /^\s*(?:<\?xml[^>]*>\s*)?(?:<!--[^>]*-->\s*|<!DOCTYPE[^>]*>\s*)*<svg[\s>]/i.test(text?.slice(0, 4000) ?? '')

export async function preparePaste(editor: DrawEditor, read: DrawClipboardRead): Promise<Preparation> {
  const { files = [], image, native, skippedFiles = [], text } = read
  const options = { dpi: editor.doc().settings.dpi, structure: drawStructure(editor.get()) }
  const skipped = skippedFiles.map(({ name, reason }) => `${name} was not read: ${reason}.`)
  if (files.length || skipped.length) {
    if (!files.length) return { error: skipped.join(' ') }
    const { errors, items } = await prepareFiles(files, options)
    if (!items.length)
      return { error: [...(errors.length ? errors : ['Nothing in the copied files can be placed.']), ...skipped].join(' ') }
    const told = [...items.flatMap(({ report = [] }) => report), ...errors]
    const done = items.length === 1 ? `Pasted ${items[0]?.name}.` : `Pasted ${items.length} files.`
    return { ...partsOfItems(items), ...joined(...(told.length ? told : [done]), ...skipped) }
  }
  const payload = native ? parseDrawingPayload(parseJson(native)) : undefined
  if (payload?.nodes.length) {
    const { artboard, bounds, dropped, ...parts } = payload
    return { ...parts, origin: { artboard, bounds }, ...joined(leftOut(dropped)) }
  }
  if (payload?.dropped) return { error: 'Everything on the clipboard was made in a newer OmbrixDraw; update to paste it.' }
  const svg = read.svg ?? (looksLikeSvg(text) ? text : undefined)
  let note: string | undefined
  if (svg) {
    const made = await prepareDrawFile({ name: PASTED_SVG, bytes: new TextEncoder().encode(svg) }, options)
    if (isItem(made)) return { ...partsOfItems([made]), ...joined(...(made.report ?? [])) }
    const reason = made.error.replace(`${PASTED_SVG}: `, '')
    if (!image) return { error: `Couldn't paste the SVG: ${reason}` }
    note = `The SVG couldn't be read (${reason}), so it was pasted as a picture.`
  }
  if (image) return { ...pictureNode(image.dataUrl, image), ...joined(note) }
  if (text?.trim()) return textPaste(editor, text)
  return { error: read.error ? `Couldn't read the clipboard: ${read.error}` : 'Nothing on the clipboard can be pasted into a drawing.' }
}

const TEXT = { w: 480, fontSize: 24 }
function textPaste(editor: DrawEditor, text: string): PreparedPaste {
  const words = text.replace(/\r\n?/g, '\n').trimEnd()
  const object: DrawText = { id: drawId('txt'), type: 'text', x: 0, y: 0, ...TEXT, text: words, fill: { type: 'solid', color: '#1c1917' } }
  return { nodes: [editor.text.measure(object)], assets: {}, swatches: [] }
}

const measured = (editor: DrawEditor, node: DrawNode): DrawNode => (node.type === 'text' && !node.lines ? editor.text.measure(node) : node)

/** A drawing keeps its pictures itself, so one that is stored here is brought inside. Null for all others. */
async function storedPicture({ forms }: ClipboardOffer): Promise<PreparedPaste | null> {
  const address = forms.find((one) => one.kind === 'image')?.value.src
  const picture = address?.startsWith('zv-file:') ? await pictureInside(address) : null
  if (!isDrawImageSrc(picture)) return null
  const { width: w = 0, height: h = 0 } = (await measurePicture(picture)) ?? {}
  return pictureNode(picture, { w, h })
}

/** What another editor offers. Nothing when a drawing can take none of it. */
export async function prepareOffer(editor: DrawEditor, offer: ClipboardOffer): Promise<Preparation> {
  const converted = convertOfferTo(offer, 'draw')
  if (!converted.ok) return (await storedPicture(offer)) ?? { error: converted.reason }
  const { assets, objects, swatches } = converted.body
  const read = parseDrawingPayload({ kind: DRAWING_KIND, nodes: objects, assets, swatches })
  if (!read?.nodes.length) return { error: 'Nothing on the clipboard can be pasted into a drawing.' }
  const nodes = read.nodes.map((node) => measured(editor, node))
  return {
    nodes,
    assets: await plainPictures(read.assets),
    swatches: read.swatches,
    ...joined(...converted.lossy.slice(0, 3), leftOut(read.dropped)),
  }
}
