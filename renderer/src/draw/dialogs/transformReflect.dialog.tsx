// Mirrors the selection across a line.
import { useState } from 'react'
import { mirrorMatrix } from '../../../../shared/draw/ops/turns.ts'
import type { DrawDialog } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { rememberDialogValues, useTransformPrefs } from '../transform/prefs.ts'
import { AxisFields, axisAngle } from './AxisFields.tsx'
import { applyAbout, planAbout, TransformFrame, transformDialogOrigin } from './TransformFrame.tsx'

const Body: DrawDialog['Body'] = ({ editor, onClose, props }) => {
  const [about] = useState(() => transformDialogOrigin(editor, props))
  const [mirror, setMirror] = useState(() => useTransformPrefs.getState().dialogs.reflect)
  const settings = useDraw(editor, (state) => state.doc.settings)
  const angle = axisAngle(mirror.axis, mirror.angle)
  const linear = mirrorMatrix(angle)
  return (
    <TransformFrame
      editor={editor}
      onClose={onClose}
      values={[angle]}
      plan={planAbout(editor, about, linear)}
      apply={(copy) => {
        rememberDialogValues('reflect', mirror)
        return applyAbout(editor, about, linear, 'Reflect', copy)
      }}
    >
      <AxisFields
        {...mirror}
        isFirst
        settings={settings}
        onAxis={(axis) => setMirror({ axis, angle: axisAngle(axis, mirror.angle) })}
        onAngle={(next) => setMirror({ axis: 'angle', angle: next })}
      />
    </TransformFrame>
  )
}
export default { id: 'transform-reflect', title: 'Reflect', width: 360, besideWork: true, Body } satisfies DrawDialog
