import { scaleAbout } from '../../../../shared/draw/geometry/matrix.ts'
import { makeOriginTransformTool } from './originTool.tsx'

const TINY = 0.001
const LEAST = 1e-4

export default makeOriginTransformTool({
  id: 'scale',
  label: 'Scale',
  icon: 'open_in_full',
  order: 114,
  key: 'S',
  flyout: 'scale',
  undo: 'Scale',
  matrix(origin, start, to, shift) {
    const rx = start.x - origin.x
    const ry = start.y - origin.y
    let sx = Math.abs(rx) > TINY ? (to.x - origin.x) / rx : 1
    let sy = Math.abs(ry) > TINY ? (to.y - origin.y) / ry : 1
    if (shift) {
      const long = rx * rx + ry * ry
      if (long < TINY * TINY) return null
      sx = ((to.x - origin.x) * rx + (to.y - origin.y) * ry) / long
      sy = sx
    }
    return Math.abs(sx) < LEAST || Math.abs(sy) < LEAST ? null : scaleAbout(sx, sy, origin)
  },
})
