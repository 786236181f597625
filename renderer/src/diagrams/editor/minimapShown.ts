import type { MapSettings } from '../../../../shared/diagrams/types.ts'

/** Smaller pages are seen whole without an overview. */
const WORTH_IT = 12

/** As chosen; until then only where it helps. */
export const isMinimapShown = (settings: MapSettings | undefined, shapes: number): boolean => settings?.minimap ?? shapes > WORTH_IT
