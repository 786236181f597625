// Transforms by figures and by one press: the dialogs, mirroring, and the last one again.
import type { DrawMatrix, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { isNumber } from '../../../../shared/draw/doc/values.ts'
import { selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { needsOwnMatrix } from '../../../../shared/draw/ops/transform.ts'
import { hasTurnedFrame, mirrorMatrix, resetTurnedFrames } from '../../../../shared/draw/ops/turns.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { holdsV2Content, olderFormatReason } from '../core/bodies.ts'
import {
  availabilityOf,
  type DrawCommand,
  type DrawCommandGuard,
  type DrawMenu,
  firstReason,
  guardWhen,
  notReadOnly,
} from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { aboutPoint, applyMatrixTransform, lastTransform, NOTHING_TO_TRANSFORM, refPointOf, transformAgain } from '../transform/apply.ts'
import { type TransformDialogs, useTransformPrefs } from '../transform/prefs.ts'
import { chosenIds, chosenPlaces } from './selectionChanges.ts'

export const menus: readonly DrawMenu[] = [{ path: 'object/Transform', label: 'Transform', icon: 'transform', order: 90 }]

const hasObjects = (reason: string): DrawCommandGuard => guardWhen((editor) => chosenIds(editor).length > 0, reason)
const canTransform = firstReason(notReadOnly, hasObjects(NOTHING_TO_TRANSFORM))
const canRepeat = firstReason(
  notReadOnly,
  guardWhen((editor) => lastTransform(editor) !== undefined, 'There is no transform to repeat yet.'),
  hasObjects('Select something to transform again.'),
)
const canFlip = firstReason(canTransform, (editor) => {
  const state = editor.get()
  if (holdsV2Content(state)) return undefined
  const isHeld = chosenPlaces(editor).every(({ node }) => !needsOwnMatrix(node, mirrorMatrix(90)))
  return isHeld ? undefined : `Flipping this needs the newer drawing format: ${olderFormatReason(state)}.`
})
const NOTHING_TURNED = 'Nothing selected has a turned bounding box to reset.'
const canReset = firstReason(
  notReadOnly,
  (editor) =>
    holdsV2Content(editor.get()) ? undefined : `Reset Bounding Box needs the newer drawing format: ${olderFormatReason(editor.get())}.`,
  guardWhen((editor) => chosenPlaces(editor).some(({ node }) => hasTurnedFrame(node)), NOTHING_TURNED),
)

const isPoint = (value: unknown): value is DrawPoint => isObject(value) && isNumber(value.x) && isNumber(value.y)
/** With an origin the transform is about that point, else about the reference point. */
export function openTransformDialog(editor: DrawEditor, kind: keyof TransformDialogs, origin?: unknown): void {
  const reason = canTransform(editor)
  if (reason === undefined) editor.set({ dialog: { id: `transform-${kind}`, props: isPoint(origin) ? { origin } : {} } })
  else editor.status(reason)
}

function flip(editor: DrawEditor, axis: 0 | 90, label: string): void {
  const box = selectionBounds(editor.doc(), chosenIds(editor))
  const { refPoint } = useTransformPrefs.getState()
  const linear = mirrorMatrix(axis)
  if (box)
    applyMatrixTransform(editor, aboutPoint(linear, refPointOf(box, refPoint)), { label, linear, record: { kind: 'ref', ref: refPoint } })
}

const isMatrix = (value: unknown): value is DrawMatrix => Array.isArray(value) && value.length === 6 && value.every(isNumber)

const DIALOGS: readonly (readonly [keyof TransformDialogs, string, number])[] = [
  ['move', 'Move…', 100],
  ['rotate', 'Rotate…', 101],
  ['reflect', 'Reflect…', 102],
  ['scale', 'Scale…', 103],
  ['shear', 'Shear…', 104],
  ['each', 'Transform Each…', 200],
]
const PATH = 'object/Transform'

export const commands: readonly DrawCommand[] = [
  {
    id: 'object.transformAgain',
    label: 'Transform Again',
    icon: 'repeat',
    menu: { path: PATH, order: 0 },
    ...availabilityOf(canRepeat),
    explainsWhenDisabled: true,
    run: (editor) => transformAgain(editor),
  },
  ...DIALOGS.map(
    ([kind, label, order]): DrawCommand => ({
      id: `object.transform.${kind}`,
      label,
      menu: { path: PATH, order },
      ...availabilityOf(canTransform),
      explainsWhenDisabled: true,
      run: (editor, argument) => openTransformDialog(editor, kind, isObject(argument) ? argument.origin : undefined),
    }),
  ),
  {
    id: 'object.transform.resetBoundingBox',
    label: 'Reset Bounding Box',
    menu: { path: PATH, order: 300 },
    ...availabilityOf(canReset),
    run(editor) {
      const reason = canReset(editor)
      if (reason === undefined) editor.history.commit(resetTurnedFrames(editor.doc(), chosenIds(editor)), 'Reset Bounding Box')
      else editor.status(reason)
    },
  },
  ...(
    [
      ['object.flipHorizontal', 'Flip Horizontal', 90, 400],
      ['object.flipVertical', 'Flip Vertical', 0, 401],
    ] as const
  ).map(
    ([id, label, axis, order]): DrawCommand => ({
      id,
      label,
      icon: 'flip',
      menu: { path: PATH, order },
      ...availabilityOf(canFlip),
      run: (editor) => flip(editor, axis, label),
    }),
  ),
  {
    id: 'object.transform.apply',
    label: 'Transform',
    ...availabilityOf(canTransform),
    run(editor, argument) {
      const { copy, label, matrix } = isObject(argument) ? argument : {}
      if (!isMatrix(matrix)) return editor.status('That transform is not a valid matrix.')
      applyMatrixTransform(editor, matrix, { label: typeof label === 'string' ? label : 'Transform', copy: copy === true })
    },
  },
]
