// Transforms each selected object about its own point, if wanted each a little differently.
import { useState } from 'react'
import { seededRandom } from '../../../../shared/draw/seededRandom.ts'
import { Check } from '../../lib/kit/Check.tsx'
import { ReferencePointPicker } from '../controls/ReferencePointPicker.tsx'
import type { UnitKind } from '../controls/unitWords.ts'
import type { DrawDialog } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { prepareEach, transformEach } from '../transform/apply.ts'
import { rememberDialogValues, useTransformPrefs } from '../transform/prefs.ts'
import styles from './dialogs.module.css'
import { TransformFrame } from './TransformFrame.tsx'
import { FLAT_SCALE } from './transformScale.dialog.tsx'
import { UnitInput } from './UnitInput.tsx'

const newSeed = (): number => Math.floor(Math.random() * 2 ** 31)

const Body: DrawDialog['Body'] = ({ editor, onClose }) => {
  const [each, setEach] = useState(() => useTransformPrefs.getState().dialogs.each)
  // What was seen is what comes about.
  const [seed, setSeed] = useState(newSeed)
  const settings = useDraw(editor, (state) => state.doc.settings)
  type Figures = 'scaleH' | 'scaleV' | 'moveH' | 'moveV' | 'rotate'
  const field = (label: string, kind: UnitKind, name: Figures) => (
    <UnitInput label={label} kind={kind} settings={settings} value={each[name]} onCommit={(next) => setEach({ ...each, [name]: next })} />
  )
  const check = (label: string, name: 'reflectX' | 'reflectY') => (
    <Check label={label} checked={each[name]} onChange={(next) => setEach({ ...each, [name]: next })} />
  )
  return (
    <TransformFrame
      editor={editor}
      onClose={onClose}
      values={[each, seed]}
      scales
      plan={(doc) => (each.scaleH && each.scaleV ? prepareEach(editor, each, false, seededRandom(seed), doc) : { doc, error: FLAT_SCALE })}
      apply={(copy) => {
        rememberDialogValues('each', each)
        return transformEach(editor, each, copy, seededRandom(seed))
      }}
    >
      <div className={styles.pairs}>
        {field('Horizontal scale', 'pct', 'scaleH')}
        {field('Vertical scale', 'pct', 'scaleV')}
        {field('Horizontal move', 'length', 'moveH')}
        {field('Vertical move', 'length', 'moveV')}
        {field('Rotate angle', 'deg', 'rotate')}
        <div className={styles.about}>
          <span>About</span>
          <ReferencePointPicker value={each.ref} onChange={(ref) => setEach({ ...each, ref })} />
        </div>
      </div>
      <div className={styles.choices}>
        {check('Reflect X', 'reflectX')}
        {check('Reflect Y', 'reflectY')}
        <Check
          label="Random"
          checked={each.random}
          onChange={(random) => {
            setEach({ ...each, random })
            setSeed(newSeed())
          }}
        />
      </div>
    </TransformFrame>
  )
}
export default { id: 'transform-each', title: 'Transform Each', width: 360, besideWork: true, Body } satisfies DrawDialog
