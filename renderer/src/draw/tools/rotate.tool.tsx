import { rotationAbout } from '../../../../shared/draw/geometry/matrix.ts'
import { angleFrom } from './constrain.ts'
import { makeOriginTransformTool } from './originTool.tsx'

const STEP = 45
const TINY = 1e-6

export default makeOriginTransformTool({
  id: 'rotate',
  label: 'Rotate',
  icon: 'rotate_left',
  order: 112,
  key: 'R',
  flyout: 'rotate',
  undo: 'Rotate',
  matrix(origin, start, to, shift) {
    if ([start, to].some(({ x, y }) => Math.hypot(x - origin.x, y - origin.y) < TINY)) return null
    const angle = angleFrom(origin, to) - angleFrom(origin, start)
    return rotationAbout(shift ? Math.round(angle / STEP) * STEP : angle, origin)
  },
})
