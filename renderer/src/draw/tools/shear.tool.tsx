import { aboutPoint } from '../transform/apply.ts'
import { makeOriginTransformTool } from './originTool.tsx'

const TINY = 0.001

export default makeOriginTransformTool({
  id: 'shear',
  label: 'Shear',
  icon: 'format_italic',
  order: 115,
  flyout: 'scale',
  undo: 'Shear',
  matrix(origin, start, to) {
    const dx = to.x - start.x
    const dy = to.y - start.y
    if (Math.abs(dx) >= Math.abs(dy)) {
      const high = start.y - origin.y
      return Math.abs(high) < TINY ? null : aboutPoint([1, 0, dx / high, 1, 0, 0], origin)
    }
    const wide = start.x - origin.x
    return Math.abs(wide) < TINY ? null : aboutPoint([1, dy / wide, 0, 1, 0, 0], origin)
  },
})
