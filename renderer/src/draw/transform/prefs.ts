// How objects are transformed: the same for every drawing in the window.
import type { EachTransform } from '../../../../shared/draw/ops/turns.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export type RefPoint = 'tl' | 't' | 'tr' | 'l' | 'c' | 'r' | 'bl' | 'b' | 'br'
export type AxisChoice = 'horizontal' | 'vertical' | 'angle'
/** Lengths in units of the drawing, angles in degrees, sizes in percent. */
export interface TransformDialogs {
  move: { h: number; v: number }
  rotate: { angle: number }
  reflect: { axis: AxisChoice; angle: number }
  scale: { uniform: boolean; percent: number; h: number; v: number }
  shear: { angle: number; axis: AxisChoice; axisAngle: number }
  each: EachTransform & { ref: RefPoint }
}
const DIALOG_DEFAULTS: TransformDialogs = {
  move: { h: 0, v: 0 },
  rotate: { angle: 0 },
  reflect: { axis: 'vertical', angle: 90 },
  scale: { uniform: true, percent: 100, h: 100, v: 100 },
  shear: { angle: 0, axis: 'horizontal', axisAngle: 0 },
  each: { scaleH: 100, scaleV: 100, moveH: 0, moveV: 0, rotate: 0, reflectX: false, reflectY: false, random: false, ref: 'c' },
}
export interface TransformPrefs {
  scaleStrokes: boolean
  scaleCorners: boolean
  refPoint: RefPoint
  constrain: boolean
  /** On again after every start. */
  transformObjects: boolean
  preview: boolean
  /** What each dialog was last given. */
  dialogs: TransformDialogs
}
const STORED = 'ombrix.draw.transform'
export const REF_POINTS: readonly RefPoint[] = ['tl', 't', 'tr', 'l', 'c', 'r', 'bl', 'b', 'br']
const AXES: readonly unknown[] = ['horizontal', 'vertical', 'angle']
const isRefPoint = (value: unknown): value is RefPoint => REF_POINTS.some((point) => point === value)

/** Field by field: what has another type than it should is as it was at first. */
function readDialogs(raw: unknown): TransformDialogs {
  const stored = isObject(raw) ? raw : {}
  const kinds = Object.entries(DIALOG_DEFAULTS).map(([kind, defaults]) => {
    const given = isObject(stored[kind]) ? stored[kind] : {}
    const fields = Object.entries(defaults).map(([field, otherwise]) => {
      const value = given[field]
      const isFitting = typeof value === typeof otherwise && (typeof value !== 'number' || Number.isFinite(value))
      if (field === 'ref') return [field, isRefPoint(value) ? value : 'c']
      if (field === 'axis') return [field, AXES.includes(value) ? value : otherwise]
      return [field, isFitting ? value : otherwise]
    })
    return [kind, Object.fromEntries(fields)]
  })
  return Object.fromEntries(kinds)
}

export function loadTransformPrefs(): TransformPrefs {
  let raw: unknown
  try {
    raw = JSON.parse(localStorage.getItem(STORED) ?? 'null')
  } catch {
    raw = null
  }
  const stored = isObject(raw) ? raw : {}
  return {
    scaleStrokes: stored.scaleStrokes === true,
    scaleCorners: stored.scaleCorners === true,
    refPoint: isRefPoint(stored.refPoint) ? stored.refPoint : 'c',
    constrain: stored.constrain === true,
    transformObjects: true,
    preview: stored.preview !== false,
    dialogs: readDialogs(stored.dialogs),
  }
}
export const useTransformPrefs = createWindowStore<TransformPrefs>(() => loadTransformPrefs())
useTransformPrefs.subscribe((prefs) => {
  try {
    localStorage.setItem(STORED, JSON.stringify(prefs))
  } catch {
    // A full store costs the memory of a switch, nothing more.
  }
})

export const patchTransformPrefs = (patch: Partial<TransformPrefs>): void => useTransformPrefs.setState(patch)
export const rememberDialogValues = <Kind extends keyof TransformDialogs>(kind: Kind, values: TransformDialogs[Kind]): void =>
  useTransformPrefs.setState(({ dialogs }) => ({ dialogs: { ...dialogs, [kind]: values } }))
