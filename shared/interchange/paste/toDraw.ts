// Whatever arrives, as objects of a drawing. Vectors come as a picture unless the drawing brings a reader for them.
import { readContent } from '../../design/copies.ts'
import { toSlideElements } from '../../design/interchange.ts'
import { isDrawImageSrc, putAsset } from '../../draw/doc/assets.ts'
import { newId } from '../../newId.ts'
import type { SnippetBody } from '../../records/snippet.ts'
import { isSlideElement } from '../../slides/deck.ts'
import { paragraphText } from '../../slides/text.ts'
import type { Paragraph, TextElement } from '../../slides/types.ts'
import { renderCellsSvg } from '../cells/picture.ts'
import { type ClipboardForm, normaliseLines, pickBestForm, type SvgForm } from '../forms.ts'
import { cameAsPicture, joinLosses, lossesOf, pictureFrom } from '../losses.ts'
import { plainTextOfNodes } from '../nodes.ts'
import { lossesOfPlainText } from '../offers/docForms.ts'
import { addressOfSvg, linkText } from './pictures.ts'
import { explainInsertRefusal, linkedPicture } from './refusals.ts'
import type { BodyOf, Conversion, Converted } from './types.ts'

type DrawBody = BodyOf<'draw'>
type VectorReader = (svg: string) => (Omit<DrawBody, 'kind'> & { pictured?: number }) | null
let readVectors: VectorReader | null = null
/** The drawing studio gives its own reader of SVG here; without it, or where it finds nothing, a picture stands for the vectors. */
export function provideVectorReader(reader: VectorReader | null): void {
  readVectors = reader
}

const TEXT = { width: 480, size: 24, fill: { type: 'solid', color: '#1c1917' } }

function pictureOf(src: string, size: { width: number; height: number }, alt: string): DrawBody {
  const { assets, id } = putAsset({}, src, { w: size.width, h: size.height })
  const object = { id: newId(), type: 'image', x: 0, y: 0, w: size.width, h: size.height, assetId: id, ...(alt && { alt }) }
  return { kind: 'draw', objects: [object], assets: { ...assets }, swatches: [] }
}

function vectorsOf({ svg, importSvg, vector }: SvgForm): ReturnType<VectorReader> {
  try {
    const found = vector && readVectors ? readVectors(importSvg ?? svg) : null
    return found?.objects.length ? found : null
  } catch (error) {
    console.warn('[interchange] a vector picture could not be read as shapes', error)
    return null
  }
}

/** Cells beside each other say nothing any more as lines of words. */
function pictureOfTable(forms: readonly ClipboardForm[]): DrawBody | null {
  const best = pickBestForm(forms, ['rows', 'docNodes'])
  const table = best?.kind === 'rows' && best.value.rows.some((row) => row.length > 1) ? best.value : null
  const picture = table && renderCellsSvg(table.rows, { kind: 'sheet', rows: table.rows, ...table.looks })
  return picture && pictureOf(addressOfSvg(picture.value), picture.value, 'Table')
}

const isStyled = ({ runs }: Paragraph) => runs.some(({ bold, italic, underline, color }) => bold || italic || underline || color)

/** Words of a slide or a page stay words, each box where it stood. */
function boxesOfText(body: SnippetBody | undefined): Converted<'draw'> | null {
  if (body?.kind !== 'slide' && body?.kind !== 'design') return null
  const elements = body.kind === 'slide' ? body.elements.filter(isSlideElement) : toSlideElements(readContent(body))
  const boxes = elements.filter((element): element is TextElement => element.type === 'text')
  if (!boxes.length || boxes.length < elements.length) return null
  const [left, top] = [Math.min(...boxes.map(({ x }) => x)), Math.min(...boxes.map(({ y }) => y))]
  const objects = boxes.flatMap(({ x, y, w, paragraphs }) => {
    const text = paragraphs.map((one) => (one.listStyle && one.listStyle !== 'none' ? '• ' : '') + paragraphText(one)).join('\n')
    if (!text.trim()) return []
    const fontSize = paragraphs[0]?.runs[0]?.fontSize ?? TEXT.size
    return [{ id: newId(), type: 'text', x: x - left, y: y - top, w, text, fontSize, fill: TEXT.fill }]
  })
  if (!objects.length) return null
  const isPlain = boxes.every(({ paragraphs }) => !paragraphs.some(isStyled))
  return { ok: true, body: { kind: 'draw', objects, assets: {}, swatches: [] }, lossy: lossesOf([!isPlain && 'stylesPlain']) }
}

const isDrawn = (body: SnippetBody | undefined) => body?.kind === 'diagram'

export const toDraw: Conversion<'draw'> = ({ body, forms, verb }): Converted<'draw'> => {
  if (body?.kind === 'draw') return { ok: true, body: structuredClone(body), lossy: [] }
  const boxes = boxesOfText(body)
  if (boxes) return boxes
  const best = pickBestForm(forms, ['svg', 'image', 'text', 'link'])
  switch (best?.kind) {
    case 'svg': {
      const { app, width, height } = best.value
      const found = vectorsOf(best.value)
      if (found) {
        const { objects, assets, pictured, swatches } = found
        return {
          ok: true,
          body: { kind: 'draw', objects, assets, swatches },
          lossy: joinLosses(best.lossy, lossesOf([isDrawn(body) && 'connectorsLines', !!pictured && 'partsPictured'])),
        }
      }
      return {
        ok: true,
        body: pictureOf(addressOfSvg(best.value), { width, height }, pictureFrom(app)),
        lossy: joinLosses([cameAsPicture(app)], best.lossy),
      }
    }
    case 'image': {
      const { src, width = 360, height = 280, alt = '' } = best.value
      return isDrawImageSrc(src) ? { ok: true, body: pictureOf(src, { width, height }, alt), lossy: [...best.lossy] } : linkedPicture()
    }
    case 'text':
    case 'link': {
      const table = pictureOfTable(forms)
      if (table) return { ok: true, body: table, lossy: joinLosses(lossesOf(['tablePicture']), best.lossy) }
      const nodes = pickBestForm(forms, ['docNodes'])?.value ?? []
      // A sticky writes its bold words between stars.
      const plain = body?.kind === 'widget' && nodes.length ? plainTextOfNodes(nodes) : best.kind === 'text' ? best.value : ''
      const text = best.kind === 'link' ? linkText(best.value) : normaliseLines(plain).trim()
      if (!text) return explainInsertRefusal(body, 'draw', verb)
      const object = {
        id: newId(),
        type: 'text',
        x: 0,
        y: 0,
        w: TEXT.width,
        text,
        fontSize: TEXT.size,
        fill: TEXT.fill,
      }
      return {
        ok: true,
        body: { kind: 'draw', objects: [object], assets: {}, swatches: [] },
        lossy: joinLosses(lossesOfPlainText(nodes), best.lossy),
      }
    }
    default:
      return explainInsertRefusal(body, 'draw', verb)
  }
}
