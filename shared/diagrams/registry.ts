// Which shapes there are, and what a shape id means. Built once a process and
// never changed; all callers share the same definitions.

import { ALL } from './shapes/index.ts'
import { DEFAULT_PORTS, type Port, type ShapeDefinition } from './shapes/kit.ts'
import { DEFAULT_SHAPE, type MapNode } from './types.ts'

export const SHAPE_CATEGORIES = [
  'Basic',
  'Flowchart',
  'Arrows',
  'Containers',
  'Callouts',
  'Sticky notes',
  'Tables',
  'UML',
  'ERD',
  'BPMN',
  'Network',
  'Cloud',
  'Org chart',
  'Mind map',
  'Wireframe',
  'Ombrix',
] as const
export type ShapeCategory = (typeof SHAPE_CATEGORIES)[number]

const BY_ID = new Map<string, ShapeDefinition>()
for (const shape of ALL) if (!BY_ID.has(shape.id)) BY_ID.set(shape.id, shape)

export const SHAPE_LIST: readonly ShapeDefinition[] = [...BY_ID.values()]
const fallback = BY_ID.get(DEFAULT_SHAPE) as ShapeDefinition

/** The shape of that id, else "process". */
export const getShape = (id: string | undefined): ShapeDefinition => BY_ID.get(id ?? '') ?? fallback
export const isShapeId = (value: unknown): value is string => typeof value === 'string' && BY_ID.has(value)
export const shapePorts = (id: string): readonly Port[] => getShape(id).ports ?? DEFAULT_PORTS

export function nodeSize(node: Pick<MapNode, 'shape' | 'width' | 'height'>): { w: number; h: number } {
  const shape = getShape(node.shape)
  const own = (value: unknown, size: number) => (typeof value === 'number' && value > 0 ? value : size)
  return { w: own(node.width, shape.w), h: own(node.height, shape.h) }
}

export const shapesInCategory = (category: string): ShapeDefinition[] => SHAPE_LIST.filter((shape) => shape.category === category)

const searchTexts = SHAPE_LIST.map((shape) => [shape.label, shape.id, shape.category, ...(shape.keywords ?? [])].join(' ').toLowerCase())

/** Shapes in whose texts every word of the query occurs, in palette order. */
export function searchShapes(query: string): ShapeDefinition[] {
  const words = query.trim().toLowerCase().split(/\s+/)
  return SHAPE_LIST.filter((_, i) => words.every((word) => searchTexts[i]?.includes(word)))
}
