// Turns the selection counter-clockwise.
import { useState } from 'react'
import { turnMatrix } from '../../../../shared/draw/ops/turns.ts'
import type { DrawDialog } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { rememberDialogValues, useTransformPrefs } from '../transform/prefs.ts'
import { applyAbout, planAbout, TransformFrame, transformDialogOrigin } from './TransformFrame.tsx'
import { UnitInput } from './UnitInput.tsx'

const Body: DrawDialog['Body'] = ({ editor, onClose, props }) => {
  const [about] = useState(() => transformDialogOrigin(editor, props))
  const [angle, setAngle] = useState(() => useTransformPrefs.getState().dialogs.rotate.angle)
  const settings = useDraw(editor, (state) => state.doc.settings)
  const linear = turnMatrix(angle)
  return (
    <TransformFrame
      editor={editor}
      onClose={onClose}
      values={[angle]}
      plan={planAbout(editor, about, linear)}
      apply={(copy) => {
        rememberDialogValues('rotate', { angle })
        return applyAbout(editor, about, linear, 'Rotate', copy)
      }}
    >
      <UnitInput label="Angle" kind="deg" settings={settings} value={angle} onCommit={setAngle} />
    </TransformFrame>
  )
}
export default { id: 'transform-rotate', title: 'Rotate', width: 360, besideWork: true, Body } satisfies DrawDialog
