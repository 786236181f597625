// The named colours of a design, and what is filled with them.
import { newId } from '../newId.ts'
import type { BrandKit } from '../records/document.ts'
import { brandSwatches, tintColor, updateSwatch } from './brand.ts'
import { allElements, changeEverywhere } from './changes.ts'
import { fillOf } from './copies.ts'
import type { DesignBody, DesignElement, DesignSwatch } from './types.ts'

/** Until the first change, a design shows those of the brand. */
export const swatchesOf = ({ swatches }: Pick<DesignBody, 'swatches'>, kit?: BrandKit): readonly DesignSwatch[] =>
  swatches ?? brandSwatches(kit)

const withOwn = (design: DesignBody, kit?: BrandKit): DesignBody =>
  design.swatches ? design : { ...design, swatches: [...swatchesOf(design, kit)] }

export function swatchUses(design: DesignBody): ReadonlyMap<string, number> {
  const uses = new Map<string, number>()
  for (const element of allElements(design)) {
    const id = fillOf(element)?.swatchId
    if (id) uses.set(id, (uses.get(id) ?? 0) + 1)
  }
  return uses
}

export const usedInks = (design: DesignBody): string[] => {
  const uses = swatchUses(design)
  return [...new Set((design.swatches ?? []).flatMap(({ id, spot }) => (spot && uses.has(id) ? spot.inkName : [])))]
}

export function changeSwatch(design: DesignBody, id: string, patch: Partial<Omit<DesignSwatch, 'id'>>, kit?: BrandKit): DesignBody {
  return updateSwatch(withOwn(design, kit), id, patch)
}

export function setSpotInk(design: DesignBody, id: string, inkName: string | null, kit?: BrandKit): DesignBody {
  if (inkName !== null) return changeSwatch(design, id, { spot: { inkName } }, kit)
  const own = withOwn(design, kit)
  return {
    ...own,
    swatches: (own.swatches ?? []).map((swatch) => {
      if (swatch.id !== id || swatch.locked) return swatch
      const { spot: _, ...rest } = swatch
      return rest
    }),
  }
}

export function addSwatch(design: DesignBody, draft: Omit<DesignSwatch, 'id'>, kit?: BrandKit): { design: DesignBody; id: string } {
  const own = withOwn(design, kit)
  const id = newId()
  return { design: { ...own, swatches: [...(own.swatches ?? []), { id, ...draft }] }, id }
}

/** What was filled with it keeps its colour. */
export function deleteSwatch(design: DesignBody, id: string, kit?: BrandKit): DesignBody {
  const own = withOwn(design, kit)
  if (own.swatches?.find((swatch) => swatch.id === id)?.locked) return design
  const loose = changeEverywhere(own, (element) => {
    const fill = fillOf(element)
    if (fill?.swatchId !== id) return element
    const { swatchId: _, tint: __, ...rest } = fill
    return { ...element, fill: rest } as DesignElement
  })
  return { ...loose, swatches: (own.swatches ?? []).filter((swatch) => swatch.id !== id) }
}

const canBeFilled = ({ type }: DesignElement) => type === 'shape' || type === 'text'

export function applySwatch(
  design: DesignBody,
  id: string,
  ids: ReadonlySet<string>,
  { tint = 100, kit }: { tint?: number; kit?: BrandKit } = {},
) {
  const own = withOwn(design, kit)
  const swatch = own.swatches?.find((one) => one.id === id)
  if (!swatch) return design
  const color = tintColor(swatch.color, tint)
  return changeEverywhere(own, (element) => {
    if (!ids.has(element.id)) return element
    if (element.type === 'line') return { ...element, stroke: color }
    return canBeFilled(element)
      ? ({ ...element, fill: { type: 'solid', color, swatchId: id, ...(tint < 100 && { tint }) } } as DesignElement)
      : element
  })
}

/** A saved brand kit reaches the swatches that came from it, and everything that is filled with them. */
export function refreshBrandSwatches(design: DesignBody, kit: BrandKit): DesignBody {
  if (!design.swatches) return design
  const fresh = new Map(brandSwatches(kit).flatMap((swatch) => (swatch.locked ? [[swatch.id, swatch] as const] : [])))
  const swatches = design.swatches.map((swatch) => (swatch.locked ? { ...swatch, ...fresh.get(swatch.id) } : swatch))
  const colors = new Map(swatches.map(({ id, color }) => [id, color]))
  const isSame = swatches.every(({ color }, at) => color === design.swatches?.[at]?.color)
  if (isSame) return design
  const filled = changeEverywhere(design, (element) => {
    const fill = fillOf(element)
    const own = fill?.swatchId ? colors.get(fill.swatchId) : undefined
    const color = own && tintColor(own, fill?.tint)
    return color && color !== fill?.color ? ({ ...element, fill: { ...fill, color } } as DesignElement) : element
  })
  return { ...filled, swatches }
}
