// Reading paths.
import { isObject } from '../../records/common.ts'
import type { DrawAnchor, DrawPath, DrawSubpath } from './types.ts'
import { type Draft, isNumber, storedList } from './values.ts'

function readAnchor(raw: unknown): DrawAnchor | undefined {
  if (!isObject(raw)) return undefined
  const { x, y, inX, inY, outX, outY } = raw
  if (!isNumber(x) || !isNumber(y)) return undefined
  const anchor: Draft<DrawAnchor> = { x, y }
  if (isNumber(inX) && isNumber(inY)) {
    anchor.inX = inX
    anchor.inY = inY
  }
  if (isNumber(outX) && isNumber(outY)) {
    anchor.outX = outX
    anchor.outY = outY
  }
  return anchor
}

export function normDrawPath(raw: unknown): DrawPath {
  if (!isObject(raw)) return { subpaths: [] }
  const subpaths: DrawSubpath[] = []
  for (const entry of storedList(raw.subpaths)) {
    const subpath = isObject(entry) ? entry : {}
    const nodes: DrawAnchor[] = []
    for (const one of storedList(subpath.nodes)) {
      const anchor = readAnchor(one)
      if (anchor) nodes.push(anchor)
    }
    if (nodes.length) subpaths.push({ closed: subpath.closed === true, nodes })
  }
  return raw.fillRule === 'evenodd' ? { subpaths, fillRule: 'evenodd' } : { subpaths }
}
