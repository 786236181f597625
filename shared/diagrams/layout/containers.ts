// Which shape lies in which container.
import { boxContains, nodeBox, type PlainBox } from '../boxes.ts'
import { isContainer, isShown } from '../layers.ts'
import { getShape } from '../registry.ts'
import type { MapLayer, MapNode } from '../types.ts'

export type Membership = ReadonlyMap<string, MapNode>

/** By `parentId`, else by the smallest visible container that holds the whole shape. Never runs in circles. */
export function mapNodeContainers(nodes: readonly MapNode[], layers?: readonly MapLayer[]): Membership {
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const containers = nodes.filter(isContainer).map((node) => ({ node, box: nodeBox(node), shown: isShown(node, layers) }))
  const members = new Map<string, MapNode>()
  for (const node of nodes) {
    if (node.parentId) {
      const parent = byId.get(node.parentId)
      if (parent && parent !== node && isContainer(parent)) members.set(node.id, parent)
      continue
    }
    if (!containers.length) continue
    const box = nodeBox(node)
    let smallest = Number.POSITIVE_INFINITY
    for (const container of containers) {
      const area = container.box.w * container.box.h
      if (!container.shown || container.node === node || area <= box.w * box.h || area >= smallest) continue
      if (!boxContains(container.box, box)) continue
      smallest = area
      members.set(node.id, container.node)
    }
  }
  for (const node of nodes) {
    const met = new Set<string>()
    for (let at: MapNode | undefined = node; at; at = members.get(at.id)) {
      if (met.has(at.id)) {
        members.delete(node.id)
        break
      }
      met.add(at.id)
    }
  }
  return members
}

/** The containers above a shape, the nearest first. */
export function containersAbove(membership: Membership, id: string): MapNode[] {
  const chain: MapNode[] = []
  for (let at = membership.get(id); at; at = membership.get(at.id)) chain.push(at)
  return chain
}

/** For each container, everything in it at any depth. */
export function mapDescendants(nodes: readonly MapNode[], membership: Membership): Map<string, string[]> {
  const descendants = new Map<string, string[]>()
  for (const node of nodes) {
    for (const { id } of containersAbove(membership, node.id)) {
      const inside = descendants.get(id)
      if (inside) inside.push(node.id)
      else descendants.set(id, [node.id])
    }
  }
  return descendants
}

export interface Margins {
  left: number
  top: number
  right: number
  bottom: number
}

/** The room that a container's own label needs. */
export function containerInnerMargins(container: MapNode): Margins {
  const margins = { left: 16, top: 16, right: 16, bottom: 16 }
  const { w, h } = nodeBox(container)
  const label = labelBox(container, w, h)
  if (!label) return margins
  const tall = label.h >= 0.8 * h && label.w < w / 2
  const wide = label.w >= 0.8 * w && label.h < h / 2
  if (label.x <= 1 && tall) margins.left = Math.ceil(label.w + 12)
  else if (label.y <= 1 && wide) margins.top = Math.ceil(label.h + 8)
  else if (label.y + label.h >= h - 1 && wide) margins.bottom = Math.ceil(label.h + 8)
  else if (label.x + label.w >= w - 1 && tall) margins.right = Math.ceil(label.w + 12)
  else margins.top = Math.max(16, Math.ceil(Math.min(label.y + label.h, 0.25 * h) + 8))
  return margins
}

function labelBox(container: MapNode, w: number, h: number): PlainBox | undefined {
  try {
    return getShape(container.shape).draw(w, h, container).text
  } catch {
    return undefined
  }
}
