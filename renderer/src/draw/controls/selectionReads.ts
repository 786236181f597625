// What strips and panels tell of the selection.
import type { DrawBox, DrawNode, DrawPaint, DrawPathObject, DrawStroke, DrawText } from '../../../../shared/draw/doc/types.ts'
import { clipShapeOf } from '../../../../shared/draw/geometry/clip.ts'
import { boundsOf, isSelectable } from '../../../../shared/draw/ops/selection.ts'
import { type Stance, stanceOf } from '../../../../shared/draw/ops/turns.ts'
import { chosenIn } from '../commands/selectionChanges.ts'
import { perSelection, type SelectionState } from '../core/perSelection.ts'
import type { DrawStudioState } from '../core/state.ts'

export const selectedObjects = perSelection((state): readonly DrawNode[] => chosenIn(state).map(({ node }) => node))
export const onlySelected = (state: SelectionState): DrawNode | undefined => {
  const [only, another] = selectedObjects(state)
  return another ? undefined : only
}

export interface SelectionFrame {
  box: DrawBox
  stance: Stance
}
export const selectionFrame = perSelection((state): SelectionFrame | undefined => {
  const box = boundsOf(chosenIn(state))
  const only = onlySelected(state)
  return box && { box, stance: only ? stanceOf(only) : { rotate: 0, shear: 0 } }
})

type Painted = DrawPathObject | DrawText
/** What a new paint would reach. */
function paintedIn(object: DrawNode): Painted[] {
  if (object.type === 'path' || object.type === 'text') return [object]
  if (object.type !== 'group') return []
  const mask = clipShapeOf(object)
  return object.children.filter((child) => child !== mask && isSelectable(child)).flatMap(paintedIn)
}
const paintedObjects = perSelection((state) => selectedObjects(state).flatMap(paintedIn))
const isAlike = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b)

/** Of the selected objects where they agree, else that of the next shape. */
const sharedFill = perSelection((state): { fill: DrawPaint } | undefined => {
  const [first, ...others] = paintedObjects(state)
  return first && others.every(({ fill }) => isAlike(fill, first.fill)) ? first : undefined
})
const sharedStroke = perSelection((state): { stroke?: DrawStroke | undefined } | undefined => {
  const [first, ...others] = paintedObjects(state)
  return first && others.every(({ stroke }) => isAlike(stroke, first.stroke)) ? first : undefined
})
export const currentFill = (state: DrawStudioState): DrawPaint => (sharedFill(state) ?? state).fill
export const currentStroke = (state: DrawStudioState): DrawStroke | undefined => (sharedStroke(state) ?? state).stroke
export const selectionSuffix = (state: SelectionState): string => {
  const { length } = selectedObjects(state)
  if (length === 0) return ' (next shape)'
  return length > 1 ? ` (${length} selected)` : ''
}
