import { EntityIcon } from '../lib/catalogue/EntityIcon.tsx'
import { resolveEntityVisual } from '../lib/catalogue/entityVisual.ts'
import type { SuiteProduct } from '../lib/catalogue/suite.ts'

const KINDS = ['app', 'tool', 'product'] as const

/** The product's picture, or its icon in its own colour. */
export function ProductIcon({ product, size }: { product: SuiteProduct; size: number }) {
  const { key, icon, accent } = product
  const kind = KINDS.find((one) => resolveEntityVisual(one, key).asset) ?? 'product'
  return <EntityIcon kind={kind} id={key} size={size} fallback={icon} style={{ color: accent }} />
}
