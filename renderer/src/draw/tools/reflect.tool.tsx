import { aboutPoint } from '../transform/apply.ts'
import { constrainDrag } from './constrain.ts'
import { makeOriginTransformTool } from './originTool.tsx'

const TINY = 1e-6

/** The mirror goes through the origin and the pointer. */
export default makeOriginTransformTool({
  id: 'reflect',
  label: 'Reflect',
  icon: 'flip',
  order: 113,
  key: 'O',
  flyout: 'rotate',
  undo: 'Reflect',
  clickWithOrigin: 'transform',
  matrix(origin, _, to, shift) {
    const { x, y } = shift ? constrainDrag(origin, to) : to
    if (Math.hypot(x - origin.x, y - origin.y) < TINY) return null
    const twice = 2 * Math.atan2(y - origin.y, x - origin.x)
    return aboutPoint([Math.cos(twice), Math.sin(twice), Math.sin(twice), -Math.cos(twice), 0, 0], origin)
  },
})
