// The fields that layers have in both forms of a drawing.
import { normDrawBlend } from './colours.ts'
import { drawId, safeId } from './ids.ts'
import type { VectorLayer } from './types.ts'
import { clampNumber, type Stored, unit01 } from './values.ts'

const LEAST_SIDE = 16
const MOST_SIDE = 12_000

/** A side of an artboard. */
export const artboardSide = (value: unknown, otherwise: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? clampNumber(Math.round(value), LEAST_SIDE, MOST_SIDE) : otherwise

export function layerFields(raw: Stored, index: number) {
  return {
    id: safeId(raw.id, 'lyr'),
    name: typeof raw.name === 'string' && raw.name ? raw.name : `Layer ${index + 1}`,
    visible: raw.visible !== false,
    locked: raw.locked === true,
    opacity: unit01(raw.opacity, 1),
    blend: normDrawBlend(raw.blend),
  }
}

export function vectorLayer(name: string, objects: VectorLayer['objects'] = []): VectorLayer {
  return { id: drawId('lyr'), kind: 'vector', name, visible: true, locked: false, opacity: 1, blend: 'normal', objects }
}
