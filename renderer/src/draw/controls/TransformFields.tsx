// Place, size, rotation and slant of the selection, to be typed.
import { BarToggle, READ_ONLY_REASON } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import { useDraw } from '../shell/controls.tsx'
import { moveTo, placeOf, resizeTo, slantTo, turnTo } from '../transform/figures.ts'
import { patchTransformPrefs, useTransformPrefs } from '../transform/prefs.ts'
import { ReferencePointPicker } from './ReferencePointPicker.tsx'
import { selectionFrame } from './selectionReads.ts'
import { UnitField } from './UnitField.tsx'

const LEAST_SIDE = 1e-9
const NOTHING_SELECTED = 'Select something first.'

/** With `whole`, the reference point and the slant as well. */
export function TransformFields({ editor, whole = false }: { editor: DrawEditor; whole?: boolean }) {
  const frame = useDraw(editor, selectionFrame)
  const readOnly = useDraw(editor, (state) => state.readOnly)
  const { constrain, refPoint } = useTransformPrefs()
  const place = frame && placeOf(editor.get(), frame, refPoint)
  const reason = readOnly ? READ_ONLY_REASON : frame ? undefined : NOTHING_SELECTED
  const sideReason = (side: 'w' | 'h', words: string) =>
    reason ?? (frame && frame.box[side] < LEAST_SIDE ? `This selection has no ${words} to scale.` : undefined)
  const common = { editor, disabledReason: reason }
  return (
    <>
      {whole && (
        <ReferencePointPicker
          compact
          value={refPoint}
          disabledReason={readOnly ? READ_ONLY_REASON : undefined}
          onChange={(point) => patchTransformPrefs({ refPoint: point })}
        />
      )}
      <UnitField
        {...common}
        name="X"
        label="X"
        testid="draw-place-x"
        width={58}
        value={place?.x}
        onCommit={(x) => moveTo(editor, 'x', x)}
      />
      <UnitField
        {...common}
        name="Y"
        label="Y"
        testid="draw-place-y"
        width={58}
        value={place?.y}
        onCommit={(y) => moveTo(editor, 'y', y)}
      />
      <UnitField
        {...common}
        name="W"
        label="Width"
        testid="draw-place-w"
        width={58}
        value={frame?.box.w}
        disabledReason={sideReason('w', 'width')}
        onCommit={(w) => resizeTo(editor, 'w', w)}
      />
      <BarToggle
        icon={constrain ? 'link' : 'link_off'}
        label="Constrain Width and Height Proportions"
        pressed={constrain}
        readOnlySafe
        onChange={(next) => patchTransformPrefs({ constrain: next })}
      />
      <UnitField
        {...common}
        name="H"
        label="Height"
        testid="draw-place-h"
        width={58}
        value={frame?.box.h}
        disabledReason={sideReason('h', 'height')}
        onCommit={(h) => resizeTo(editor, 'h', h)}
      />
      <UnitField
        {...common}
        name="Rotate"
        kind="deg"
        label="Rotate — counter-clockwise. Paths keep their geometry baked, so a path reads 0° after turning."
        testid="draw-place-rotate"
        width={44}
        value={frame?.stance.rotate}
        onCommit={(angle) => turnTo(editor, angle)}
      />
      {whole && (
        <UnitField
          {...common}
          name="Shear"
          kind="deg"
          label="Shear — a positive angle slants clockwise"
          testid="draw-place-shear"
          width={44}
          value={frame?.stance.shear}
          onCommit={(angle) => slantTo(editor, angle)}
        />
      )}
    </>
  )
}
