// Shapes made of shapes: united, cut, overlapped.
import { type BooleanPathOp, combineDrawShapes, isCombinable } from '../../../../shared/draw/ops/combine.ts'
import { availabilityOf, type DrawCommand, type DrawMenu, firstReason, guardWhen, notReadOnly } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { chosenPlaces } from './selectionChanges.ts'

export const menus: readonly DrawMenu[] = [{ path: 'object/Pathfinder', label: 'Pathfinder', icon: 'join_full', order: 100 }]

const OPERATIONS: readonly (readonly [BooleanPathOp, string, string, string])[] = [
  ['union', 'unite', 'Unite', 'ombrix:unite'],
  ['subtract', 'minusFront', 'Minus front', 'ombrix:minus-front'],
  ['intersect', 'intersect', 'Intersect', 'ombrix:intersect'],
  ['exclude', 'exclude', 'Exclude', 'ombrix:exclude'],
]
/** In the order of the menu. */
export const PATHFINDER_COMMANDS: readonly string[] = OPERATIONS.map(([, name]) => `object.${name}`)

export function runBoolean(editor: DrawEditor, operation: BooleanPathOp): void {
  const before = editor.doc()
  const { doc, newId } = combineDrawShapes(before, editor.get().selection, operation)
  if (doc === before) {
    if (chosenPlaces(editor).filter(isCombinable).length > 1) editor.status('These shapes do not overlap, so nothing was changed.')
    return
  }
  editor.history.commit(doc, 'Pathfinder')
  editor.select(newId ? [newId] : [])
  if (!newId) editor.status('The subtraction removed the shape entirely.')
}

const canCombine = availabilityOf(
  firstReason(
    notReadOnly,
    guardWhen((editor) => chosenPlaces(editor).filter(isCombinable).length > 1, 'Select two or more paths to combine them.'),
  ),
)
export const commands: readonly DrawCommand[] = [
  ...OPERATIONS.map(
    ([operation, name, label, icon], order): DrawCommand => ({
      id: `object.${name}`,
      label,
      icon,
      menu: { path: 'object/Pathfinder', order },
      ...canCombine,
      run: (editor) => runBoolean(editor, operation),
    }),
  ),
  {
    id: 'object.boolean',
    label: 'Pathfinder',
    ...canCombine,
    run(editor, argument) {
      const known = OPERATIONS.find(([operation]) => operation === argument)
      if (known) runBoolean(editor, known[0])
    },
  },
]
