// How objects are transformed: the same for every drawing in the window.
import { isObject } from '../../../../shared/records/common.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export type RefPoint = 'tl' | 't' | 'tr' | 'l' | 'c' | 'r' | 'bl' | 'b' | 'br'
export interface TransformPrefs {
  scaleStrokes: boolean
  scaleCorners: boolean
  refPoint: RefPoint
  constrain: boolean
  /** On again after every start. */
  transformObjects: boolean
  preview: boolean
  /** What each dialog was last given. */
  dialogs: Readonly<Record<string, unknown>>
}
const STORED = 'ombrix.draw.transform'
const REF_POINTS: readonly RefPoint[] = ['tl', 't', 'tr', 'l', 'c', 'r', 'bl', 'b', 'br']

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
    refPoint: REF_POINTS.find((point) => point === stored.refPoint) ?? 'c',
    constrain: stored.constrain === true,
    transformObjects: true,
    preview: stored.preview !== false,
    dialogs: isObject(stored.dialogs) ? stored.dialogs : {},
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
