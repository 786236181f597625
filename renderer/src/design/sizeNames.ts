// What a page of that size is called: "Instagram post".
import { DESIGN_SIZES } from '../../../shared/design/sizes.ts'
import type { DesignBody } from '../../../shared/design/types.ts'

export function kindOfDesign({ width, height, category }: Pick<DesignBody, 'width' | 'height' | 'category'>): string {
  const same = DESIGN_SIZES.filter(({ w, h }) => w === width && h === height)
  return (same.find((size) => size.category === category) ?? same[0])?.label ?? `${width} × ${height} page`
}
