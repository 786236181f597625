import { EntityIcon } from '../lib/catalogue/EntityIcon.tsx'
import { resolveEntityVisual } from '../lib/catalogue/entityVisual.ts'
import type { SuiteProduct } from '../lib/catalogue/suite.ts'
import { type Tone, toneStyle } from '../lib/kit/tones.ts'
import { sectionOf } from './products.ts'

const KINDS = ['app', 'tool', 'product'] as const

/** Of those that stand in no menu. */
const TONES: Readonly<Record<string, Tone>> = { '#6366f1': 'indigo', '#8b5cf6': 'violet', '#f59e0b': 'amber', '#14b8a6': 'teal' }

/** The product's picture, or its icon in the colour that it has in the menus. */
export function ProductIcon({ product, size }: { product: SuiteProduct; size: number }) {
  const { key, icon, accent } = product
  const kind = KINDS.find((one) => resolveEntityVisual(one, key).asset) ?? 'product'
  const section = sectionOf(product)
  const style = toneStyle(section?.tone ?? TONES[accent])
  return <EntityIcon kind={kind} id={key} size={size} fallback={section?.icon ?? icon} style={style} />
}
