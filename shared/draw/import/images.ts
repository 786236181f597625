// Pictures that an SVG file holds. Those it only points to are never loaded.
import { isDrawImageSrc, putAsset } from '../doc/assets.ts'
import { base64ToBytes } from '../doc/base64.ts'
import { imageDimensions, sniffImageType } from '../doc/pictureFiles.ts'
import type { DrawBox, DrawImage, DrawNode } from '../doc/types.ts'
import { rectanglePath, transformPathNodes } from '../geometry/path.ts'
import { foldNodeTransform } from './frames.ts'
import { isHeavyPicture } from './growth.ts'
import { isInRange } from './lengths.ts'
import type { SvgComputedStyle } from './styles.ts'
import { parseViewBox, viewBoxTransform } from './transforms.ts'
import type { SvgElement } from './tree.ts'
import type { SvgWalk, SvgWalkContext } from './walk.ts'

interface Size {
  w: number
  h: number
}
const READ_OF_SVG = 8192
const READ_OF_PICTURE = 65_536

function decoded(payload: string, isBase64: boolean): string {
  if (isBase64) {
    const bytes = base64ToBytes(payload.slice(0, payload.length - (payload.length % 4)))
    return bytes ? new TextDecoder().decode(bytes) : ''
  }
  try {
    return decodeURIComponent(payload.replace(/%[^%]?$/, ''))
  } catch {
    return payload
  }
}
export function dataUrlImageSize(address: string): Size | undefined {
  const comma = address.indexOf(',')
  const head = /^data:([^;,]*)((?:;[^,;]*)*)$/i.exec(address.slice(0, Math.max(0, Math.min(comma, 1000))))
  if (comma < 0 || !head) return undefined
  const isBase64 = /;\s*base64/i.test(head[2] ?? '')
  if (/svg/i.test(head[1] ?? '')) {
    const text = decoded(address.slice(comma + 1, comma + 1 + READ_OF_SVG), isBase64)
    const tag = /<svg\b[^>]*/i.exec(text)?.[0] ?? ''
    const box = parseViewBox(/\sviewBox\s*=\s*["']([^"']*)["']/.exec(tag)?.[1])
    return box && { w: box.w, h: box.h }
  }
  const bytes = isBase64
    ? base64ToBytes(
        address
          .slice(comma + 1, comma + 1 + READ_OF_PICTURE)
          .replace(/\s+/g, '')
          .replace(/=+$/, ''),
      )
    : undefined
  const type = bytes && sniffImageType(bytes)
  const size = type && imageDimensions(bytes, type)
  return size && { w: size.w, h: size.h }
}

export function importImage(importer: SvgWalk, element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle): DrawNode[] {
  const link = element.link?.trim()
  if (!link) return []
  if (!/^data:/i.test(link)) {
    importer.note(
      'linkedimage',
      '1 linked image was not imported: OmbrixDraw never loads files or web addresses a drawing points to. Place the image file itself instead.',
      '{n} linked images were not imported: OmbrixDraw never loads files or web addresses a drawing points to. Place the image files themselves instead.',
    )
    return []
  }
  if (!isDrawImageSrc(link)) {
    importer.note(
      'badimage',
      '1 embedded image is in a format OmbrixDraw cannot show and was not imported.',
      '{n} embedded images are in formats OmbrixDraw cannot show and were not imported.',
    )
    return []
  }
  if (/^data:image\/svg[^,]*;\s*base64\s*,\s*H4sI/i.test(link)) {
    importer.note(
      'packedimage',
      '1 embedded SVG image is compressed, which OmbrixDraw reads only in files of their own, and was not imported.',
      '{n} embedded SVG images are compressed, which OmbrixDraw reads only in files of their own, and were not imported.',
    )
    return []
  }
  if (isHeavyPicture(link)) {
    importer.note(
      'heavyimage',
      '1 embedded SVG image repeats its content too often to be drawn and was not imported.',
      '{n} embedded SVG images repeat their content too often to be drawn and were not imported.',
    )
    return []
  }
  const own = dataUrlImageSize(link)
  const read = (name: string, axis: 'x' | 'y') => importer.length(element.get(name), axis, context, style.fontSize)
  const [givenW, givenH] = [read('width', 'x'), read('height', 'y')]
  const w = givenW ?? (own ? (givenH === undefined ? own.w : (givenH * own.w) / own.h) : 0)
  const h = givenH ?? (own ? (givenW === undefined ? own.h : (givenW * own.h) / own.w) : 0)
  const box: DrawBox = { x: read('x', 'x') ?? 0, y: read('y', 'y') ?? 0, w, h }
  if (!(w > 0) || !(h > 0) || !isInRange(box.x, box.y, w, h)) return []
  const aspect = element.get('preserveAspectRatio')?.trim() ?? ''
  const isFitted = own !== undefined && !/^(?:defer\s+)?none/.test(aspect)
  const [a, , , d, e, f] = isFitted ? viewBoxTransform({ x: 0, y: 0, ...own }, box, aspect) : [1, 0, 0, 1, 0, 0]
  const fitted = isFitted ? { x: e, y: f, w: own.w * a, h: own.h * d } : box
  const { ctm } = context
  if (context.measure) return [foldNodeTransform({ id: 'm', type: 'image', ...box, assetId: '' }, ctm)]
  if (!importer.produce()) return []
  const { assets, id: assetId } = putAsset(importer.assets, link, own && { w: Math.round(own.w), h: Math.round(own.h) })
  importer.assets = assets
  const placed: DrawImage = { id: importer.newId('img'), type: 'image', ...fitted, assetId }
  const object = { ...foldNodeTransform(placed, ctm), ...importer.common(element, style) }
  importer.report.counts.images++
  const isCut = aspect.includes('slice') && (fitted.w > w + 1e-6 || fitted.h > h + 1e-6)
  if (!isCut) return [object]
  const mask = importer.clipPathObject(transformPathNodes(rectanglePath(box), ctm))
  return importer.wrap([object, mask], { clip: true, name: 'Cropped image' }, 'clipGroups')
}
