// Mind maps and flows as boxes and lines.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { ProjectedDiagram } from '../../../../shared/sharing/projection.ts'

const text = (value: unknown) => (typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '')
const number = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)
const COLUMN = 180
const ROW = 70
const DEEPEST = 100

export function mindmapToDiagram(content: string): ProjectedDiagram | null {
  const map = parseJson(content)
  const nodes: ProjectedDiagram['nodes'] = []
  const edges: ProjectedDiagram['edges'] = []
  const atDepth: number[] = []
  const walk = (idea: unknown, parent: string | null, depth: number) => {
    if (!isObject(idea) || depth > DEEPEST) return
    const id = text(idea.id)
    if (id) {
      const index = atDepth[depth] ?? 0
      atDepth[depth] = index + 1
      nodes.push({ id, label: text(idea.label), x: depth * COLUMN, y: index * ROW })
      if (parent) edges.push({ id: `${parent}->${id}`, from: parent, to: id, label: null })
    }
    for (const child of Array.isArray(idea.children) ? idea.children : []) walk(child, id || parent, depth + 1)
  }
  walk(isObject(map) ? map.root : null, null, 0)
  return nodes.length ? { nodes, edges } : null
}

export function flowToDiagram(content: unknown): ProjectedDiagram | null {
  const flow = typeof content === 'string' ? parseJson(content) : content
  const given = isObject(flow) && Array.isArray(flow.nodes) ? flow.nodes.filter(isObject) : []
  if (!isObject(flow) || !given.length) return null
  const edges = Array.isArray(flow.edges) ? flow.edges.filter(isObject) : []
  return {
    nodes: given.map((node) => {
      const place = isObject(node.position) ? node.position : node
      const data = isObject(node.data) ? node.data : {}
      return { id: text(node.id), label: text(data.label) || text(node.label), x: number(place.x), y: number(place.y) }
    }),
    edges: edges.map(({ id, source, target, label }, at) => ({
      id: text(id) || `e${at}`,
      from: text(source),
      to: text(target),
      label: text(label) || null,
    })),
  }
}
