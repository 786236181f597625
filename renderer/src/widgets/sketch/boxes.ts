// A sketch of boxes and arrows, as the canvas keeps it.
import type { Edge, Node } from '@xyflow/react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export const BOX_SHAPES = ['box', 'circle', 'text', 'image'] as const
export type BoxShape = (typeof BOX_SHAPES)[number]
export interface BoxData extends Record<string, unknown> {
  label: string
  shape: BoxShape
  color: string
  /** The picture itself, for images. */
  img?: string
}
export type BoxNode = Node<BoxData>
export interface DiagramContent {
  nodes: BoxNode[]
  edges: Edge[]
}

const text = (value: unknown, otherwise = '') => (typeof value === 'string' ? value : otherwise)

function readNode(given: unknown): BoxNode[] {
  if (!isObject(given) || typeof given.id !== 'string') return []
  const { id, position, data, width, height } = given
  const { x, y } = isObject(position) ? position : {}
  const { label, shape, color, img } = isObject(data) ? data : {}
  return [
    {
      id,
      type: 'shape',
      position: { x: Number(x) || 0, y: Number(y) || 0 },
      ...(typeof width === 'number' && { width }),
      ...(typeof height === 'number' && { height }),
      data: {
        label: text(label),
        shape: BOX_SHAPES.find((name) => name === shape) ?? 'box',
        color: /^#[\da-f]{6}$/i.test(text(color)) ? text(color) : '#6366f1',
        // Nothing but a picture that is here: no address of the outside is opened by looking at a desk.
        ...(/^data:image\//i.test(text(img)) && { img: text(img) }),
      },
    },
  ]
}
function readEdge(given: unknown): Edge[] {
  if (!isObject(given) || typeof given.source !== 'string' || typeof given.target !== 'string') return []
  const { id, source, target, sourceHandle, targetHandle } = given
  const handle = (value: unknown) => (typeof value === 'string' ? value : null)
  return [
    {
      id: text(id, `${source}-${target}`),
      source,
      target,
      sourceHandle: handle(sourceHandle),
      targetHandle: handle(targetHandle),
      ...ARROW,
    },
  ]
}
export const ARROW = { markerEnd: { type: 'arrowclosed' as never }, animated: false }

export function readDiagram(content: string): DiagramContent {
  const stored = parseJson(content)
  const { nodes, edges } = isObject(stored) ? stored : {}
  const known = Array.isArray(nodes) ? nodes.flatMap(readNode) : []
  const ids = new Set(known.map(({ id }) => id))
  const joined = Array.isArray(edges) ? edges.flatMap(readEdge) : []
  return { nodes: known, edges: joined.filter(({ source, target }) => ids.has(source) && ids.has(target)) }
}

/** Only what belongs in the record: what the canvas measured or selected does not. */
export const writeDiagram = ({ nodes, edges }: DiagramContent): string =>
  JSON.stringify({
    nodes: nodes.map(({ id, type, position, width, height, data }) => ({ id, type, position, width, height, data })),
    edges: edges.map(({ id, source, target, sourceHandle, targetHandle }) => ({
      id,
      source,
      target,
      sourceHandle,
      targetHandle,
      ...ARROW,
    })),
  })

interface Part {
  id: string
  position?: unknown
  width?: unknown
  height?: unknown
}
const placeOf = ({ position, width, height }: Part) => ({ position, width, height })
const withoutPlace = (part: Part) => JSON.stringify({ ...part, ...placeOf({ id: part.id }) })

/** What has only moved since stays in its place, and what others have drawn or written stays at all. */
function replayParts<T extends Part>(from: T[], to: T[], now: T[]): T[] {
  const find = (list: T[], id: string) => list.find((part) => part.id === id)
  const kept = now.flatMap((part) => {
    const before = find(from, part.id)
    if (!before || withoutPlace(before) !== withoutPlace(part)) return [part]
    const wanted = find(to, part.id)
    return wanted ? [{ ...wanted, ...placeOf(part) }] : []
  })
  return [...kept, ...to.filter(({ id }) => !find(from, id) && !find(now, id))]
}
/** Brings the change from one sketch to another into what is there by now. */
export function replayDiagram(...contents: [from: string, to: string, now: string]): string {
  const [from, to, now] = contents.map(readDiagram) as [DiagramContent, DiagramContent, DiagramContent]
  return writeDiagram({ nodes: replayParts(from.nodes, to.nodes, now.nodes), edges: replayParts(from.edges, to.edges, now.edges) })
}

/** The same as long as things only move. */
export const structureOf = ({ nodes, edges }: DiagramContent): string =>
  JSON.stringify([
    nodes.map(({ id, data }) => [id, data]),
    edges.map(({ source, target, sourceHandle, targetHandle }) => [source, target, sourceHandle, targetHandle]),
  ])
