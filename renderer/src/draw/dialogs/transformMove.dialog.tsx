// Moves the selection by a way, typed by its sides or by its length and direction.
import { useState } from 'react'
import { translation } from '../../../../shared/draw/geometry/matrix.ts'
import type { DrawDialog } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { applyMatrixTransform, prepareTransform } from '../transform/apply.ts'
import { rememberDialogValues, useTransformPrefs } from '../transform/prefs.ts'
import styles from './dialogs.module.css'
import { TransformFrame } from './TransformFrame.tsx'
import { UnitInput } from './UnitInput.tsx'

const tidy = (value: number): number => Math.round(value * 1e9) / 1e9 || 0

const Body: DrawDialog['Body'] = ({ editor, onClose }) => {
  const [way, setWay] = useState(() => useTransformPrefs.getState().dialogs.move)
  const settings = useDraw(editor, (state) => state.doc.settings)
  const { h, v } = way
  // Kept apart: without a length the way would have no direction.
  const [angle, setAngle] = useState(() => tidy((Math.atan2(-v, h) * 180) / Math.PI))
  const distance = tidy(Math.hypot(h, v))
  const byLine = (length: number, degrees: number) => {
    const turn = (degrees * Math.PI) / 180
    setAngle(degrees)
    setWay({ h: tidy(length * Math.cos(turn)), v: tidy(-length * Math.sin(turn)) })
  }
  const bySides = (next: typeof way) => {
    setWay(next)
    if (next.h || next.v) setAngle(tidy((Math.atan2(-next.v, next.h) * 180) / Math.PI))
  }
  const matrix = translation(h, v)
  return (
    <TransformFrame
      editor={editor}
      onClose={onClose}
      values={[h, v]}
      plan={(doc) => prepareTransform(editor, matrix, false, doc)}
      apply={(copy) => {
        rememberDialogValues('move', way)
        return applyMatrixTransform(editor, matrix, { label: copy ? 'Move copy' : 'Move', copy, record: { kind: 'absolute' } })
      }}
    >
      <div className={styles.pairs}>
        <UnitInput label="Horizontal" kind="length" settings={settings} value={h} onCommit={(next) => bySides({ h: next, v })} />
        <UnitInput label="Vertical" kind="length" settings={settings} value={v} onCommit={(next) => bySides({ h, v: next })} />
        <UnitInput label="Distance" kind="length" settings={settings} value={distance} onCommit={(next) => byLine(next, angle)} />
        <UnitInput label="Angle" kind="deg" settings={settings} value={angle} onCommit={(next) => byLine(distance, next)} />
      </div>
    </TransformFrame>
  )
}
export default { id: 'transform-move', title: 'Move', width: 360, besideWork: true, Body } satisfies DrawDialog
