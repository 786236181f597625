// Finished single pages from a few lines of copy, in the colours and fonts of the brand.
import type { BrandKit } from '../../records/document.ts'
import type { Fill, TextAlign } from '../../slides/types.ts'
import { normalizeDesignBody } from '../body.ts'
import { readableTextOn } from '../brand.ts'
import type { DesignSizePreset } from '../sizes.ts'
import type { DesignBody, DesignElement } from '../types.ts'
import { blobAt, fittingSize, rectAt, TIGHT, textAt } from './elements.ts'
import { type BrandPalette, brandPalette, fade, gradient, SOFT_INK, shade } from './palette.ts'

export interface CopyBlock {
  eyebrow?: string
  headline?: string
  subhead?: string
  body?: string
  cta?: string
  background?: 'brand' | 'light' | 'dark'
}
export const CONCEPT_LAYOUTS = ['left', 'centered', 'band', 'bold', 'split', 'minimal'] as const
export interface DesignConcept extends CopyBlock {
  layout?: (typeof CONCEPT_LAYOUTS)[number]
}

type Size = Pick<DesignSizePreset, 'w' | 'h' | 'category'>
const INK = '#1c1917'
const { round } = Math

interface Words {
  text: string
  size: number
  color: string
  bold?: boolean
  align?: TextAlign
  vAlign?: 'top' | 'middle'
  isBody?: boolean
}
type Spot = readonly [x: number, y: number, w: number, h: number]

/** Elements in the order in which they were added, each in front of the one before. */
class Composer {
  readonly elements: DesignElement[] = []
  readonly size: Size
  readonly brand: BrandKit

  constructor(size: Size, brand: BrandKit) {
    this.size = size
    this.brand = brand
  }
  private next(id: string, [x, y, w, h]: Spot) {
    return { id, z: this.elements.length + 1, x, y, w, h }
  }
  rect(id: string, spot: Spot, fill: string | Fill, cornerRadius?: number, hasShadow = false): void {
    const round = cornerRadius === undefined ? {} : { shape: 'roundRect' as const, cornerRadius }
    this.elements.push(rectAt(this.next(id, spot), fill, { ...round, ...(hasShadow && { shadow: 'md' as const }) }))
  }
  blob(id: string, at: { x: number; y: number; across: number }, color: string): void {
    this.elements.push(blobAt(id, this.elements.length + 1, at, color))
  }
  words(id: string, spot: Spot, { isBody, ...look }: Words): void {
    const font = isBody ? this.brand.fontBody : this.brand.fontHeading
    const place = this.next(id, spot)
    const lineHeight = look.size > 0.05 * this.size.w ? { lineHeight: TIGHT } : {}
    const size = fittingSize(look.text, look.size, place, lineHeight.lineHeight)
    this.elements.push(textAt(place, { ...look, ...lineHeight, size, font }))
  }
  button(text: string, [x, y, w, h]: Spot, fill: string): void {
    this.rect('ctabg', [x, y, w, h], fill, round(h / 2), true)
    const size = round(0.032 * this.size.w)
    this.words('cta', [x, y, w, h], { text, size, color: readableTextOn(fill), bold: true, align: 'center', vAlign: 'middle' })
  }
  on(background: Fill): DesignBody {
    const { w: width, h: height, category } = this.size
    const { elements } = this
    return normalizeDesignBody({ schemaVersion: 1, width, height, background, elements, category, brandApplied: true })
  }
}

interface StackedOptions {
  mode?: string
  scale?: number
  minimal?: boolean
}

export function layoutStacked(
  size: Size,
  brand: BrandKit,
  copy: CopyBlock,
  align: 'left' | 'center',
  { mode, scale = 1, minimal = false }: StackedOptions = {},
): DesignBody {
  const { w, h } = size
  const palette = brandPalette(brand, mode ?? copy.background)
  const { accent, bodyColor, decor, onBg } = palette
  const page = new Composer(size, brand)
  const margin = round(0.09 * w)
  const width = w - 2 * margin
  const isCentred = align === 'center'
  page.blob('decor1', { x: 0.92 * w, y: 0.12 * h, across: round(0.5 * w) }, decor)
  page.blob('decor2', { x: 0.08 * w, y: 0.95 * h, across: round(0.42 * w) }, decor)
  let y = round((minimal ? 0.14 : 0.17) * h)
  page.rect('accent', [isCentred ? round(w / 2 - 0.05 * w) : margin, y, round(0.1 * w), Math.max(8, round(0.014 * h))], accent, 999)
  y += round(0.04 * h)
  if (copy.eyebrow && !minimal) {
    const look = { text: copy.eyebrow.toUpperCase(), size: round(0.026 * w), color: accent, bold: true, align }
    page.words('eyebrow', [margin, y, width, round(0.05 * h)], look)
    y += round(0.065 * h)
  }
  if (copy.headline) {
    const lines = Math.max(1, Math.ceil(copy.headline.length / (minimal ? 14 : 18)))
    const height = round(0.135 * h * lines * scale)
    const fontSize = round(w * (minimal ? 0.095 : 0.082) * scale)
    page.words('headline', [margin, y, width, height], { text: copy.headline, size: fontSize, color: onBg, bold: true, align })
    y += height + round(0.025 * h)
  }
  if (copy.subhead && !minimal) {
    const look = { text: copy.subhead, size: round(0.04 * w), color: bodyColor, align, isBody: true }
    page.words('subhead', [margin, y, width, round(0.1 * h)], look)
    y += round(0.115 * h)
  }
  if (copy.body) {
    const look = { text: copy.body, size: round(0.031 * w), color: bodyColor, align, isBody: true }
    page.words('body', [margin, y, width, round(0.22 * h)], look)
  }
  if (copy.cta) {
    const [buttonWidth, buttonHeight] = [round(0.46 * w), round(0.085 * h)]
    const x = isCentred ? round((w - buttonWidth) / 2) : margin
    page.button(copy.cta, [x, h - round(0.14 * h), buttonWidth, buttonHeight], accent === onBg ? brand.colorPrimary : accent)
  }
  return page.on(palette.background)
}

export function layoutHeroBand(size: Size, brand: BrandKit, copy: CopyBlock): DesignBody {
  const { w, h } = size
  const { colorPrimary } = brand
  const page = new Composer(size, brand)
  const ink = readableTextOn(colorPrimary)
  const margin = round(0.09 * w)
  const width = w - 2 * margin
  const depth = round(0.46 * h)
  const over = round(0.06 * w)
  const above = round(0.1 * h)
  const { background } = brandPalette(brand, 'brand')
  page.rect('hero', [-over, -above, w + round(0.12 * w), depth + above], background, round(0.06 * w), true)
  page.blob('heroblob', { x: 0.86 * w, y: 0.06 * h, across: round(0.4 * w) }, fade(ink, 0.1))
  let y = round(0.1 * h)
  if (copy.eyebrow) {
    page.words('eyebrow', [margin, y, width, round(0.05 * h)], {
      ...{ text: copy.eyebrow.toUpperCase(), size: round(0.028 * w), color: ink, bold: true },
    })
    y += round(0.065 * h)
  }
  if (copy.headline)
    page.words('headline', [margin, y, width, round(0.26 * h)], { text: copy.headline, size: round(0.08 * w), color: ink, bold: true })
  y = depth + round(0.08 * h)
  if (copy.subhead) {
    const look = { text: copy.subhead, size: round(0.042 * w), color: INK, bold: true, isBody: true }
    page.words('subhead', [margin, y, width, round(0.12 * h)], look)
    y += round(0.12 * h)
  }
  if (copy.body)
    page.words('body', [margin, y, width, round(0.22 * h)], { text: copy.body, size: round(0.032 * w), color: SOFT_INK, isBody: true })
  if (copy.cta) page.button(copy.cta, [margin, h - round(0.14 * h), round(0.46 * w), round(0.085 * h)], colorPrimary)
  return page.on(gradient('#ffffff', shade(colorPrimary, 0.92), 160))
}

export function layoutSplit(size: Size, brand: BrandKit, copy: CopyBlock): DesignBody {
  const { w, h } = size
  const { colorPrimary } = brand
  const page = new Composer(size, brand)
  const palette = brandPalette(brand, 'brand')
  if (w >= h) splitAcross(page, copy, palette)
  else splitDown(page, copy, palette)
  return page.on(gradient('#ffffff', shade(colorPrimary, 0.93), 160))
}

const headlineOf = ({ headline = '' }: CopyBlock, size: number, color: string): Words => ({
  ...{ text: headline, size, color, bold: true, vAlign: 'middle' },
})

function splitAcross(page: Composer, copy: CopyBlock, { background }: BrandPalette): void {
  const { w, h } = page.size
  const { colorPrimary } = page.brand
  const ink = readableTextOn(colorPrimary)
  const block = round(0.44 * w)
  page.rect('block', [0, 0, block, h], background)
  page.blob('bblob', { x: 0.5 * block, y: 0.85 * h, across: round(0.3 * w) }, fade(ink, 0.1))
  const spot = [round(0.05 * w), round(0.28 * h), round(block - 0.1 * w), round(0.44 * h)] as const
  page.words('headline', spot, headlineOf(copy, round(0.055 * w), ink))
  const x = block + round(0.06 * w)
  const width = w - x - round(0.06 * w)
  let y = round(0.26 * h)
  page.rect('taccent', [x, y - round(0.06 * h), round(0.07 * w), Math.max(8, round(0.012 * h))], colorPrimary, 999)
  if (copy.subhead) {
    const look = { text: copy.subhead, size: round(0.032 * w), color: INK, bold: true, isBody: true }
    page.words('subhead', [x, y, width, round(0.14 * h)], look)
    y += round(0.16 * h)
  }
  if (copy.body)
    page.words('body', [x, y, width, round(0.3 * h)], { text: copy.body, size: round(0.025 * w), color: SOFT_INK, isBody: true })
  if (copy.cta) {
    const look = { text: copy.cta, size: round(0.027 * w), color: colorPrimary, bold: true }
    page.words('cta', [x, h - round(0.16 * h), width, round(0.08 * h)], look)
  }
}

function splitDown(page: Composer, copy: CopyBlock, { background }: BrandPalette): void {
  const { w, h } = page.size
  const { colorPrimary } = page.brand
  const ink = readableTextOn(colorPrimary)
  const block = round(0.44 * h)
  const [x, width] = [round(0.09 * w), round(0.82 * w)]
  page.rect('block', [0, 0, w, block], background)
  page.blob('bblob', { x: 0.88 * w, y: 0.4 * block, across: round(0.36 * w) }, fade(ink, 0.1))
  const spot = [x, round(0.09 * h), width, round(block - 0.12 * h)] as const
  page.words('headline', spot, headlineOf(copy, round(0.085 * w), ink))
  let y = block + round(0.07 * h)
  if (copy.subhead) {
    const look = { text: copy.subhead, size: round(0.042 * w), color: INK, bold: true, isBody: true }
    page.words('subhead', [x, y, width, round(0.1 * h)], look)
    y += round(0.11 * h)
  }
  if (copy.body)
    page.words('body', [x, y, width, round(0.24 * h)], { text: copy.body, size: round(0.032 * w), color: SOFT_INK, isBody: true })
  if (copy.cta) {
    const look = { text: copy.cta, size: round(0.034 * w), color: colorPrimary, bold: true }
    page.words('cta', [x, h - round(0.1 * h), width, round(0.07 * h)], look)
  }
}

export function layoutConcept(size: Size, brand: BrandKit, concept: DesignConcept): DesignBody {
  switch (concept.layout) {
    case 'centered':
      return layoutStacked(size, brand, concept, 'center')
    case 'band':
      return layoutHeroBand(size, brand, concept)
    case 'bold':
      return layoutStacked(size, brand, concept, 'left', { mode: concept.background === 'dark' ? 'dark' : 'brand', scale: 1.15 })
    case 'split':
      return layoutSplit(size, brand, concept)
    case 'minimal':
      return layoutStacked(size, brand, concept, 'left', { minimal: true })
    default:
      return layoutStacked(size, brand, concept, 'left')
  }
}
