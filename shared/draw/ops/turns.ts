// Turning, slanting and mirroring by angles as people type them: counter-clockwise for turns, clockwise for slants. And how an object
// already stands.
import type { DrawBox, DrawDocV2, DrawMatrix, DrawNode, DrawPoint } from '../doc/types.ts'
import { matrixOf } from '../geometry/facts.ts'
import { IDENTITY, isTranslation, multiplyMatrix, rotationAbout, translation } from '../geometry/matrix.ts'
import { changeObjects } from './objects.ts'
import { transformObjectBy } from './transform.ts'
import { findDrawObject } from './tree.ts'

const ORIGIN: DrawPoint = { x: 0, y: 0 }
const radians = (degrees: number): number => (degrees * Math.PI) / 180
/** Half a turn would otherwise leave sines of 1e-16 in every anchor. */
const clean = (matrix: DrawMatrix): DrawMatrix => matrix.map((value) => Math.round(value * 1e15) / 1e15 || 0) as unknown as DrawMatrix

export const turnMatrix = (degrees: number): DrawMatrix => clean(rotationAbout(-degrees, ORIGIN))
/** Across a line through the origin: 0 is level, 90 upright. */
export function mirrorMatrix(axis: number): DrawMatrix {
  const twice = radians(-2 * axis)
  return clean([Math.cos(twice), Math.sin(twice), Math.sin(twice), -Math.cos(twice), 0, 0])
}
export const slantMatrix = (degrees: number, axis = 0): DrawMatrix => slantBy(Math.tan(radians(degrees)), axis)
const slantBy = (share: number, axis: number): DrawMatrix =>
  clean(multiplyMatrix(rotationAbout(-axis, ORIGIN), multiplyMatrix([1, 0, -share, 1, 0, 0], rotationAbout(axis, ORIGIN))))
/** A slant of a quarter turn makes a line of everything. */
export const isFlatSlant = (degrees: number): boolean => Math.abs(Math.cos(radians(degrees))) < 0.001

/** How an object stands, without its place. A path has taken every transform into its anchors. */
export function objectLinearFrame(object: DrawNode): DrawMatrix {
  if (object.type === 'path' || object.type === 'opaque') return IDENTITY
  const [a, b, c, d] = matrixOf(object)
  return [a, b, c, d, 0, 0]
}
export interface Stance {
  rotate: number
  shear: number
}
const UPRIGHT: Stance = { rotate: 0, shear: 0 }
const tidy = (degrees: number): number => Math.round(degrees * 1e6) / 1e6 || 0
export function stanceOf(object: DrawNode): Stance {
  const [a, b, c, d] = objectLinearFrame(object)
  const wide = Math.hypot(a, b)
  const area = a * d - b * c
  if (wide < 1e-9 || Math.abs(area) < 1e-12) return UPRIGHT
  return { rotate: tidy((-Math.atan2(b, a) * 180) / Math.PI), shear: tidy((-Math.atan((a * c + b * d) / area) * 180) / Math.PI) }
}
/** What brings an object from how it stands to what was typed. */
export const toRotation = ({ rotate }: Stance, wanted: number): DrawMatrix => turnMatrix(wanted - rotate)
export const toShear = ({ rotate, shear }: Stance, wanted: number): DrawMatrix =>
  slantBy(Math.tan(radians(wanted)) - Math.tan(radians(shear)), rotate)

export const hasTurnedFrame = (object: DrawNode): boolean => {
  if (object.type === 'group') return object.transform !== undefined && !isTranslation(object.transform)
  return object.type !== 'path' && object.type !== 'opaque' && !!object.rotation
}
/** The boxes of these objects become upright again, and the artwork stays as it is. */
export function resetTurnedFrames(doc: DrawDocV2, ids: Iterable<string>): DrawDocV2 {
  const turned = [...ids].filter((id) => {
    const node = findDrawObject(doc, id)?.node
    return node && hasTurnedFrame(node)
  })
  return changeObjects(doc, new Set(turned), (object) => {
    if (object.type === 'path' || object.type === 'opaque') return object
    if (object.type !== 'group') {
      const { rotation: _, ...upright } = object
      return { ...upright, transform: matrixOf(object) } as DrawNode
    }
    const { transform = IDENTITY, ...plain } = object
    return { ...plain, children: object.children.map((child) => transformObjectBy(child, transform, { frameMatrix: true })) }
  })
}

export interface EachTransform {
  /** Percentages. */
  scaleH: number
  scaleV: number
  moveH: number
  moveV: number
  rotate: number
  reflectX: boolean
  reflectY: boolean
  random: boolean
}
/** Of one object about its own point. With `random` each object takes another part of every figure. */
export function eachMatrix(about: DrawPoint, each: EachTransform, random: () => number): DrawMatrix {
  const part = () => (each.random ? random() : 1)
  const sx = (1 + (each.scaleH / 100 - 1) * part()) * (each.reflectX ? -1 : 1)
  const sy = (1 + (each.scaleV / 100 - 1) * part()) * (each.reflectY ? -1 : 1)
  const way = translation(about.x + each.moveH * part(), about.y + each.moveV * part())
  const linear = multiplyMatrix(turnMatrix(each.rotate * part()), [sx, 0, 0, sy, 0, 0])
  return multiplyMatrix(way, multiplyMatrix(linear, translation(-about.x, -about.y)))
}

/** Scales a box to another size while one of its points stays: both as parts of its width and height. */
export const sizeMatrix = ({ w, h }: DrawBox, to: { w: number; h: number }): DrawMatrix => [
  w > 1e-9 ? to.w / w : 1,
  0,
  0,
  h > 1e-9 ? to.h / h : 1,
  0,
  0,
]
