// Slants the selection along an axis.
import { useState } from 'react'
import { isFlatSlant, slantMatrix } from '../../../../shared/draw/ops/turns.ts'
import type { DrawDialog } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { FLAT_SHEAR } from '../transform/figures.ts'
import { rememberDialogValues, useTransformPrefs } from '../transform/prefs.ts'
import { AxisFields, axisAngle } from './AxisFields.tsx'
import { applyAbout, planAbout, TransformFrame, transformDialogOrigin } from './TransformFrame.tsx'
import { UnitInput } from './UnitInput.tsx'

const Body: DrawDialog['Body'] = ({ editor, onClose, props }) => {
  const [about] = useState(() => transformDialogOrigin(editor, props))
  const [shear, setShear] = useState(() => useTransformPrefs.getState().dialogs.shear)
  const settings = useDraw(editor, (state) => state.doc.settings)
  const { angle } = shear
  const along = axisAngle(shear.axis, shear.axisAngle)
  const linear = slantMatrix(angle, along)
  return (
    <TransformFrame
      editor={editor}
      onClose={onClose}
      values={[angle, along]}
      plan={(doc) => (isFlatSlant(angle) ? { doc, error: FLAT_SHEAR } : planAbout(editor, about, linear)(doc))}
      apply={(copy) => {
        rememberDialogValues('shear', shear)
        return applyAbout(editor, about, linear, 'Shear', copy)
      }}
    >
      <UnitInput
        label="Shear angle"
        kind="deg"
        settings={settings}
        value={angle}
        onCommit={(next) => setShear({ ...shear, angle: next })}
      />
      <AxisFields
        axis={shear.axis}
        angle={shear.axisAngle}
        settings={settings}
        onAxis={(axis) => setShear({ ...shear, axis })}
        onAngle={(next) => setShear({ ...shear, axis: 'angle', axisAngle: next })}
      />
    </TransformFrame>
  )
}
export default { id: 'transform-shear', title: 'Shear', width: 360, besideWork: true, Body } satisfies DrawDialog
