// Scales the selection evenly, or each side by itself.
import { useEffect, useRef, useState } from 'react'
import type { DrawMatrix } from '../../../../shared/draw/doc/types.ts'
import type { DrawDialog } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { rememberDialogValues, useTransformPrefs } from '../transform/prefs.ts'
import styles from './dialogs.module.css'
import { RadioRow } from './RadioRow.tsx'
import { applyAbout, planAbout, TransformFrame, transformDialogOrigin } from './TransformFrame.tsx'
import { UnitInput } from './UnitInput.tsx'

export const FLAT_SCALE = 'A scale of 0% would flatten the artwork to nothing.'
const MODES = [
  ['uniform', 'Uniform'],
  ['apart', 'Non-Uniform'],
] as const

const Body: DrawDialog['Body'] = ({ editor, onClose, props }) => {
  const [about] = useState(() => transformDialogOrigin(editor, props))
  const [scale, setScale] = useState(() => useTransformPrefs.getState().dialogs.scale)
  const settings = useDraw(editor, (state) => state.doc.settings)
  const { h, percent, uniform, v } = scale
  const across = uniform ? percent : h
  const down = uniform ? percent : v
  const linear: DrawMatrix = [across / 100, 0, 0, down / 100, 0, 0]
  /** Later the choice above has the keyboard. */
  const isNew = useRef(true)
  useEffect(() => {
    isNew.current = false
  }, [])
  const field = (label: string, name: 'h' | 'v' | 'percent') => (
    <UnitInput
      label={label}
      kind="pct"
      settings={settings}
      value={scale[name]}
      autoFocus={isNew.current && name !== 'v'}
      onCommit={(next) => setScale({ ...scale, [name]: next })}
    />
  )
  return (
    <TransformFrame
      editor={editor}
      onClose={onClose}
      values={[across, down]}
      scales
      plan={(doc) => (across && down ? planAbout(editor, about, linear)(doc) : { doc, error: FLAT_SCALE })}
      apply={(copy) => {
        rememberDialogValues('scale', scale)
        return applyAbout(editor, about, linear, 'Scale', copy)
      }}
    >
      <RadioRow
        name="Scale"
        value={uniform ? 'uniform' : 'apart'}
        options={MODES}
        onChange={(mode) => setScale({ ...scale, uniform: mode === 'uniform' })}
      />
      {uniform ? (
        field('Scale', 'percent')
      ) : (
        <div className={styles.pairs}>
          {field('Horizontal', 'h')}
          {field('Vertical', 'v')}
        </div>
      )}
    </TransformFrame>
  )
}
export default { id: 'transform-scale', title: 'Scale', width: 360, besideWork: true, Body } satisfies DrawDialog
