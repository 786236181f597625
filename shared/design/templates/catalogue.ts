// Finished pages to begin from, in the colours and fonts of the brand. Positions are shares of the page.
import type { BrandKit } from '../../records/document.ts'
import type { Fill, TextAlign } from '../../slides/types.ts'
import { readableTextOn } from '../brand.ts'
import type { DesignElement } from '../types.ts'
import { artColours, bouquet, cups, drawing, ferns, hills, rings, stillLife, wreath } from './art.ts'
import { drawingAt, fittingSize, rectAt, TIGHT, textAt } from './elements.ts'
import { brandGround, fade, SOFT_INK, shade, solid } from './palette.ts'

export interface TemplateContent {
  background: Fill
  elements: DesignElement[]
}
export interface DesignTemplate {
  id: string
  category: 'publication' | 'social' | 'marketing' | 'presentation' | 'logo'
  label: string
  sizeId: string
  build: (width: number, height: number, brand: BrandKit) => TemplateContent
}

const WHITE = '#ffffff'
const INK = '#1c1917'
const ADDRESS = 'yourbrand.example'

type Shares = readonly [x: number, y: number, w: number, h: number]
interface Look {
  size: number
  color: string
  bold?: true
  align?: TextAlign
  vAlign?: 'middle'
}

/** Places things on one page; `z` counts on. */
class Sheet {
  readonly elements: DesignElement[] = []
  readonly ink: string
  private readonly width: number
  private readonly height: number
  private readonly brand: BrandKit

  constructor(width: number, height: number, brand: BrandKit) {
    this.width = width
    this.height = height
    this.brand = brand
    this.ink = readableTextOn(brand.colorPrimary)
  }

  private place(id: string, z: number, [x, y, w, h]: Shares) {
    return { id, z, x: x * this.width, y: y * this.height, w: w * this.width, h: h * this.height }
  }
  rect(id: string, z: number, shares: Shares, color: string, height?: number): this {
    const place = this.place(id, z, shares)
    this.elements.push(rectAt({ ...place, h: height ?? place.h }, color))
    return this
  }
  private words(id: string, z: number, shares: Shares, text: string, look: Look, font: string): this {
    const place = this.place(id, z, shares)
    const isLarge = look.size > 0.04 * Math.min(this.width, this.height) && !text.includes('\n')
    const lineHeight = isLarge ? { lineHeight: TIGHT } : {}
    const size = fittingSize(text, look.size, place, lineHeight.lineHeight)
    this.elements.push(textAt(place, { ...look, ...lineHeight, size, text, font }))
    return this
  }
  heading(id: string, z: number, shares: Shares, text: string, look: Look): this {
    return this.words(id, z, shares, text, look, this.brand.fontHeading)
  }
  body(id: string, z: number, shares: Shares, text: string, look: Look): this {
    return this.words(id, z, shares, text, look, this.brand.fontBody)
  }
  /** Below the words, which may run over it, unless it says otherwise. */
  art(shares: Shares, svg: string, z = 0): this {
    this.elements.push(drawingAt(this.place('art', z, shares), svg, { fit: 'cover' }))
    return this
  }
  on(background: Fill): TemplateContent {
    return { background, elements: this.elements }
  }
}

type Build = DesignTemplate['build']
const template = (category: DesignTemplate['category'], id: string, label: string, sizeId: string, build: Build): DesignTemplate => ({
  id: `${category}-${id}`,
  category,
  label,
  sizeId,
  build,
})

const quotePost: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const { ink } = sheet
  return sheet
    .rect('accent', 1, [0.08, 0.28, 0.12, 0], brand.colorSecondary ?? ink, 8)
    .heading('quote', 2, [0.08, 0.32, 0.84, 0.36], 'Your bold statement goes here.', { size: 0.07 * w, color: ink, bold: true })
    .body('author', 3, [0.08, 0.74, 0.84, 0.08], 'Attribution or handle', { size: 0.03 * w, color: ink })
    .art([0.42, 0.42, 0.58, 0.58], drawing(540, 540, ferns(fade(ink, 0.16))))
    .on(brandGround(brand))
}

const announcement: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const { colorPrimary } = brand
  const { soft, main, deep, warm, pale } = artColours(brand)
  const scene = hills(1080, 292, { sun: warm, tones: [pale, soft, main, deep] })
  return sheet
    .rect('topband', 1, [0, 0, 1, 0.16], colorPrimary)
    .heading('eyebrow', 2, [0.08, 0.05, 0.84, 0.06], 'ANNOUNCING', { size: 0.028 * w, color: sheet.ink, bold: true })
    .heading('headline', 3, [0.08, 0.3, 0.84, 0.3], 'Something worth sharing', { size: 0.075 * w, color: colorPrimary, bold: true })
    .body('body', 4, [0.08, 0.62, 0.84, 0.22], 'A sentence or two of supporting detail that explains the news.', {
      size: 0.034 * w,
      color: SOFT_INK,
    })
    .art([0, 0.73, 1, 0.27], drawing(1080, 292, scene))
    .on(solid(WHITE))
}

const flyer: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const { colorPrimary } = brand
  const onHero = { color: sheet.ink, align: 'center' } as const
  return (
    sheet
      .rect('hero', 1, [0, 0, 1, 0.42], colorPrimary)
      .heading('title', 2, [0.08, 0.12, 0.84, 0.2], 'Event Title', { size: 0.1 * w, bold: true, ...onHero })
      .body('subtitle', 3, [0.08, 0.3, 0.84, 0.08], 'A short, punchy subtitle', { size: 0.04 * w, ...onHero })
      .body('details', 4, [0.1, 0.5, 0.8, 0.355 - (0.2625 * w) / h], 'Date and time\nVenue and address\nWhat to expect', {
        size: 0.045 * w,
        color: '#292524',
      })
      .heading('cta', 5, [0.1, 0.86, 0.8, 0.08], `Register at ${ADDRESS}`, {
        size: 0.038 * w,
        color: colorPrimary,
        bold: true,
        align: 'center',
      })
      // Below the three lines, however long they are, and where their box ends, which would take its presses.
      .art([0.5, 0.855 - (0.2625 * w) / h, 0.42, (0.2625 * w) / h], drawing(640, 400, stillLife(artColours(brand))))
      .on(solid(WHITE))
  )
}

const titleCover: Build = (w, h, brand) => {
  const { colorPrimary } = brand
  return new Sheet(w, h, brand)
    .rect('sidebar', 1, [0, 0, 0.04, 1], colorPrimary)
    .rect('accent', 2, [0.1, 0.4, 0.08, 0], colorPrimary, 10)
    .heading('title', 3, [0.1, 0.44, 0.8, 0.2], 'Presentation title', { size: 0.09 * h, color: colorPrimary, bold: true })
    .body('subtitle', 4, [0.1, 0.66, 0.8, 0.08], 'Presenter name and date', { size: 0.035 * h, color: SOFT_INK })
    .art([0.56, 0.22, 0.4, (0.25 * w) / h], drawing(640, 400, stillLife(artColours(brand))))
    .on(solid(WHITE))
}

const wordmark: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const { colorPrimary } = brand
  // A square by the width, whatever the height is.
  const box = [0.32, 0.3, 0.36, (0.36 * w) / h] as const
  const tones = [0.1, 0.22, 0.36].map((share) => shade(colorPrimary, share))
  return sheet
    .rect('mark', 1, box, colorPrimary)
    .art(box, drawing(400, 400, rings(tones)), 1)
    .heading('initial', 2, box, 'A', { size: 0.22 * w, color: sheet.ink, bold: true, align: 'center', vAlign: 'middle' })
    .heading('name', 3, [0.1, 0.72, 0.8, 0.1], 'BRAND', { size: 0.08 * w, color: INK, bold: true, align: 'center' })
    .on(solid(WHITE))
}

const bigStat: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const look = { color: sheet.ink, align: 'center' } as const
  const row = cups(22, 24, { color: sheet.ink, rest: fade(sheet.ink, 0.3) })
  return sheet
    .heading('stat', 2, [0.08, 0.26, 0.84, 0.3], '92%', { size: 0.22 * w, bold: true, ...look })
    .body('label', 3, [0.1, 0.58, 0.8, 0.12], 'of customers would recommend us', { size: 0.04 * w, ...look })
    .art([0.16, 0.74, 0.68, (0.108 * w) / h], drawing(1108, 176, row))
    .on(brandGround(brand))
}

const storyCover: Build = (w, h, brand) => {
  const colours = artColours(brand)
  const { main, soft, pale, warm } = colours
  const disc = `<circle cx="300" cy="300" r="236" fill="${main}"/>`
  const scene = `${disc}<g transform="translate(140 4) scale(0.8)">${bouquet({ ...colours, warm }, [soft, pale])}</g>`
  return new Sheet(w, h, brand)
    .rect('bar', 1, [0.1, 0.34, 0.16, 0], brand.colorPrimary, 10)
    .heading('title', 2, [0.1, 0.37, 0.8, 0.22], 'Swipe up for the full story', { size: 0.085 * w, color: WHITE, bold: true })
    .body('sub', 3, [0.1, 0.6, 0.8, 0.1], 'A short supporting line goes here.', { size: 0.04 * w, color: '#cbd5e1' })
    .art([0.12, 1 - (0.64 * w) / h, 0.76, (0.64 * w) / h], drawing(600, 505, scene))
    .on(solid('#0f172a'))
}

const salePromo: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const look = { color: sheet.ink, align: 'center' } as const
  return sheet
    .heading('kicker', 1, [0.1, 0.16, 0.8, 0.06], 'LIMITED TIME', { size: 0.04 * w, bold: true, ...look })
    .heading('big', 2, [0.06, 0.3, 0.88, 0.2], '25% OFF', { size: 0.2 * w, bold: true, ...look })
    .body('detail', 3, [0.1, 0.56, 0.8, 0.2], 'Everything in store, this week only. Use code SAVE25 at checkout.', {
      size: 0.05 * w,
      ...look,
    })
    .art([0.18, 0.7, 0.64, (0.4 * w) / h], drawing(640, 400, stillLife(artColours(brand))))
    .on(brandGround(brand))
}

const businessCard: Build = (w, h, brand) => {
  const { colorPrimary } = brand
  return new Sheet(w, h, brand)
    .rect('side', 1, [0, 0, 0.06, 1], colorPrimary)
    .heading('name', 2, [0.12, 0.22, 0.8, 0.18], 'Your Name', { size: 0.16 * h, color: INK, bold: true })
    .body('role', 3, [0.12, 0.44, 0.8, 0.12], 'Title, Company', { size: 0.09 * h, color: colorPrimary })
    .body('contact', 4, [0.12, 0.66, 0.8, 0.24], `you@${ADDRESS}\n+00 000 000 000\n${ADDRESS}`, { size: 0.07 * h, color: SOFT_INK })
    .art([0.68, 0.08, 0.28, (0.43 * w) / h], drawing(400, 620, bouquet(artColours(brand))))
    .on(solid(WHITE))
}

const sectionDivider: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const look = { color: sheet.ink, bold: true } as const
  return sheet
    .heading('num', 1, [0.1, 0.3, 0.3, 0.2], '01', { size: 0.16 * h, ...look })
    .heading('section', 2, [0.1, 0.52, 0.8, 0.18], 'Section title', { size: 0.1 * h, ...look })
    .art([1 - h / w, 0, h / w, 1], drawing(540, 540, ferns(fade(sheet.ink, 0.16))))
    .on(brandGround(brand))
}

const pullQuote: Build = (w, h, brand) => {
  const { colorPrimary } = brand
  const tones = [0.93, 0.84, 0.72, 0.55, 0].map((share) => shade(colorPrimary, share))
  return new Sheet(w, h, brand)
    .heading('mark', 1, [0.08, 0.14, 0.2, 0.2], '“', { size: 0.28 * h, color: colorPrimary, bold: true })
    .heading('quote', 2, [0.1, 0.32, 0.8, 0.32], 'A short, memorable quote that carries the slide.', { size: 0.06 * h, color: INK })
    .body('attr', 3, [0.1, 0.72, 0.8, 0.08], 'Name, Title', { size: 0.035 * h, color: colorPrimary })
    .art([0.72, 1 - (0.28 * w) / h, 0.28, (0.28 * w) / h], drawing(400, 400, rings(tones)))
    .on(solid(WHITE))
}

const badge: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const box = [0.18, 0.18, 0.64, 0.64] as const
  sheet.rect('ring', 1, box, brand.colorPrimary)
  const [ring] = sheet.elements
  if (ring?.type === 'shape') ring.shape = 'ellipse'
  return sheet
    .heading('mono', 2, box, 'AB', { size: 0.2 * w, color: sheet.ink, bold: true, align: 'center', vAlign: 'middle' })
    .art([0.23, 0.23, 0.54, 0.54], drawing(400, 400, wreath(fade(sheet.ink, 0.75))), 3)
    .on(solid(WHITE))
}

const banner: Build = (w, h, brand) => {
  const sheet = new Sheet(w, h, brand)
  const { colorPrimary } = brand
  const { warm } = artColours(brand)
  const tones = [0.3, 0.12, -0.2, -0.45].map((share) => shade(colorPrimary, share))
  const scene = `<rect width="480" height="480" fill="${shade(colorPrimary, 0.8)}"/>${hills(480, 480, { sun: warm, tones })}`
  const round = `<clipPath id="disc"><circle cx="240" cy="240" r="240"/></clipPath><g clip-path="url(#disc)">${scene}</g>`
  return sheet
    .heading('tag', 1, [0.05, 0.3, 0.6, 0.24], 'We build better workdays', { size: 0.16 * h, color: sheet.ink, bold: true })
    .body('url', 2, [0.05, 0.6, 0.6, 0.12], ADDRESS, { size: 0.08 * h, color: sheet.ink })
    .art([0.68, (0.5 * h - 0.15 * w) / h, 0.3, (0.3 * w) / h], drawing(480, 480, round))
    .on(brandGround(brand))
}

export const DESIGN_TEMPLATES: readonly DesignTemplate[] = [
  template('social', 'quote', 'Quote post', 'ig-post', quotePost),
  template('social', 'announcement', 'Announcement', 'ig-post', announcement),
  template('marketing', 'flyer', 'Event flyer', 'flyer-letter', flyer),
  template('presentation', 'cover', 'Title cover', 'slide-169', titleCover),
  template('logo', 'wordmark', 'Wordmark', 'logo', wordmark),
  template('social', 'stat', 'Big stat', 'ig-post', bigStat),
  template('social', 'cover', 'Story cover', 'ig-story', storyCover),
  template('marketing', 'promo', 'Sale promo', 'poster-a4', salePromo),
  template('marketing', 'card', 'Business card', 'business-card', businessCard),
  template('presentation', 'section', 'Section divider', 'slide-169', sectionDivider),
  template('presentation', 'quote', 'Pull quote', 'slide-169', pullQuote),
  template('logo', 'badge', 'Badge mark', 'logo', badge),
  template('logo', 'banner', 'LinkedIn banner', 'li-banner', banner),
]
