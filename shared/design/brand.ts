// The colours that a design draws with, and whether words can be read on them.
import { contrastRatio, mixColours, readableTextOn } from '../colours.ts'
import { isObject } from '../records/common.ts'
import { type BrandKit, DEFAULT_BRAND_KIT } from '../records/document.ts'
import type { DesignBody, DesignElement, DesignPage, DesignSwatch } from './types.ts'

export { contrastRatio, readableTextOn }

export function brandSwatches(kit: BrandKit = DEFAULT_BRAND_KIT): DesignSwatch[] {
  const own = (id: string, name: string, color: string | undefined): DesignSwatch[] => (color ? [{ id, name, color, locked: true }] : [])
  return [
    ...own('brand-primary', 'Brand primary', kit.colorPrimary),
    ...own('brand-secondary', 'Brand secondary', kit.colorSecondary),
    ...own('brand-neutral', 'Brand neutral', kit.colorNeutral),
    { id: 'black', name: 'Black', color: '#000000' },
    { id: 'white', name: 'White', color: '#ffffff' },
    { id: 'paper', name: 'Paper', color: '#f5f5f4' },
    { id: 'ink', name: 'Ink', color: '#1c1917' },
  ]
}

/** Toward white; 100 is the colour itself. */
export function tintColor(color: string, tint = 100): string {
  return tint < 100 ? mixColours(color, '#ffffff', 1 - Math.max(0, tint) / 100) : color
}

/** What did not change stays the same object, down to the design itself. */
export function mapDesignElements(design: DesignBody, change: (element: DesignElement) => DesignElement): DesignBody {
  const mapAll = (elements: DesignElement[]) => {
    const next = elements.map(change)
    return next.some((element, at) => element !== elements[at]) ? next : elements
  }
  const elements = mapAll(design.elements)
  const pages = design.pages.map((page): DesignPage => {
    const own = page.elements === design.elements ? elements : mapAll(page.elements)
    return own === page.elements ? page : { ...page, elements: own }
  })
  const isSame = elements === design.elements && pages.every((page, at) => page === design.pages[at])
  return isSame ? design : { ...design, elements, pages }
}

/** With everything that is filled with it. Those of the brand belong to the brand kit. */
export function updateSwatch(design: DesignBody, id: string, changes: Partial<Omit<DesignSwatch, 'id'>>): DesignBody {
  const swatch = design.swatches?.find((one) => one.id === id)
  if (!swatch || swatch.locked) return design
  const isSame = Object.entries(changes).every(([key, value]) => swatch[key as keyof DesignSwatch] === value)
  if (isSame) return design
  const next = { ...swatch, ...changes }
  const changed = { ...design, swatches: design.swatches?.map((one) => (one === swatch ? next : one)) ?? [] }
  return mapDesignElements(changed, (element) => {
    const fill = 'fill' in element ? (element.fill as { swatchId?: string; tint?: number; color?: string } | undefined) : undefined
    if (fill?.swatchId !== id) return element
    const color = tintColor(next.color, fill.tint)
    return color === fill.color ? element : ({ ...element, fill: { ...fill, color } } as DesignElement)
  })
}

export function normalizeSwatch(raw: unknown): DesignSwatch | null {
  if (!isObject(raw) || typeof raw.id !== 'string' || typeof raw.color !== 'string' || !raw.id || !raw.color) return null
  const { id, name, color, spot } = raw
  const inkName = isObject(spot) && typeof spot.inkName === 'string' && spot.inkName.trim() ? spot.inkName : ''
  return { id, name: typeof name === 'string' && name.trim() ? name : id, color, ...(inkName && { spot: { inkName } }) }
}

export function brandKitWarnings(kit: BrandKit): string[] {
  const header = kit.sheetHeaderBg || kit.colorPrimary
  const [ground, ink] = [kit.slideBackground || '#ffffff', kit.slideTextColor || '#1c1917']
  const found: [boolean, string][] = [
    [contrastRatio(kit.colorPrimary, '#ffffff') < 3, 'The brand color may be hard to read as a heading on a white page.'],
    [
      contrastRatio(header, kit.sheetHeaderColor || readableTextOn(header)) < 4.5,
      'The sheet header text may be hard to read on the header fill.',
    ],
    [contrastRatio(ground, ink) < 4.5, 'Slide text may be hard to read on the chosen slide background.'],
  ]
  return found.flatMap(([isHard, warning]) => (isHard ? warning : []))
}
