// Pictures and texts take in the matrix of their place: as a place, a size and a turn where that says it all.
import type { DrawImage, DrawMatrix, DrawText } from '../doc/types.ts'
import { mapPoint } from '../geometry/matrix.ts'
import { decomposeMatrix, keepsAngles } from './transforms.ts'

const round = (value: number, digits: number): number => Math.round(value * 10 ** digits) / 10 ** digits || 0
const isIdentity = (matrix: DrawMatrix): boolean =>
  [1, 0, 0, 1, 0, 0].every((value, at) => Math.abs((matrix[at] as number) - value) <= 1e-12)

export function foldNodeTransform<Kind extends DrawImage | DrawText>(object: Kind, matrix: DrawMatrix): Kind {
  if (isIdentity(matrix)) return object
  const isText = object.type === 'text'
  if (!keepsAngles(matrix, isText)) {
    const [a, b, c, d, e, f] = matrix.map((value) => round(value, 9)) as unknown as DrawMatrix
    return { ...object, transform: [a, b, c, d, e, f] }
  }
  const { sx, sy, theta } = decomposeMatrix(matrix)
  const turn = round(theta, 9)
  const w = object.w * sx
  const pivot = mapPoint(matrix, { x: object.x + object.w / 2, y: object.type === 'text' ? object.y : object.y + object.h / 2 })
  const place = { w: round(w, 6), x: round(pivot.x - w / 2, 6), ...(turn && { rotation: turn }) }
  if (object.type === 'text') {
    const spacing = object.letterSpacing !== undefined && { letterSpacing: round(object.letterSpacing * sx, 6) }
    return { ...object, ...place, y: round(pivot.y, 6), fontSize: round(object.fontSize * sx, 6), ...spacing }
  }
  const h = object.h * sy
  return { ...object, ...place, h: round(h, 6), y: round(pivot.y - h / 2, 6) }
}
