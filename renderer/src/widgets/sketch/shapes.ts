// One shape that fills its frame, in a box of 100 by 100.
import type { CSSProperties } from 'react'
import { readableTextOn } from '../../../../shared/colours.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export const SHAPES = {
  rect: 'Rectangle',
  rounded: 'Rounded rectangle',
  ellipse: 'Ellipse',
  diamond: 'Diamond',
  triangle: 'Triangle',
  hexagon: 'Hexagon',
  star: 'Star',
  line: 'Line',
  arrow: 'Arrow',
} as const
export type ShapeName = keyof typeof SHAPES
export interface ShapeContent {
  shape: ShapeName
  fill: string
  stroke: string
  strokeWidth: number
  label: string
}

export const CORNERS: Partial<Record<ShapeName, string>> = {
  diamond: '50,3 97,50 50,97 3,50',
  triangle: '50,4 96,96 4,96',
  hexagon: '26,4 74,4 97,50 74,96 26,96 3,50',
  star: '50,3 61.8,36.3 97,37.2 69,58.6 79,92.3 50,72.4 21,92.3 31,58.6 3,37.2 38.2,36.3',
}
export const isOpen = (shape: ShapeName): boolean => shape === 'line' || shape === 'arrow'
/** The colour of the words on it. */
export const inkOn = ({ shape, fill }: ShapeContent): CSSProperties | undefined =>
  isOpen(shape) ? undefined : ({ '--ink': readableTextOn(fill) } as CSSProperties)

const colour = (value: unknown, otherwise: string) => (typeof value === 'string' && /^#[\da-f]{6}$/i.test(value) ? value : otherwise)

export function readShape(content: string): ShapeContent {
  const stored = parseJson(content)
  const { shape, fill, stroke, strokeWidth, label } = isObject(stored) ? stored : {}
  const width = Math.round(Number(strokeWidth ?? 2))
  return {
    shape: typeof shape === 'string' && Object.hasOwn(SHAPES, shape) ? (shape as ShapeName) : 'rounded',
    fill: colour(fill, '#e0e7ff'),
    stroke: colour(stroke, '#6366f1'),
    strokeWidth: Number.isFinite(width) ? Math.min(8, Math.max(0, width)) : 2,
    label: typeof label === 'string' ? label : '',
  }
}
