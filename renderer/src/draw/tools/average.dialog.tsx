// How the chosen anchors come together.
import { useState } from 'react'
import type { DrawDialog } from '../core/registry.ts'
import { DialogEnd } from '../dialogs/DialogEnd.tsx'
import styles from '../dialogs/dialogs.module.css'
import { RadioRow } from '../dialogs/RadioRow.tsx'

const AXES = [
  ['horizontal', 'Horizontal'],
  ['vertical', 'Vertical'],
  ['both', 'Both'],
] as const
type Axis = (typeof AXES)[number][0]

const Body: DrawDialog['Body'] = ({ editor, onClose }) => {
  const [axis, setAxis] = useState<Axis>('both')
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault()
        editor.run('path.averageApply', axis)
        onClose()
      }}
    >
      <RadioRow name="Axis" value={axis} options={AXES} onChange={setAxis} takesFocus />
      <p>
        Horizontal puts the points on one horizontal line, Vertical on one vertical line, Both on a single point at their average position.
      </p>
      <DialogEnd onClose={onClose} />
    </form>
  )
}
export default { id: 'average', title: 'Average', width: 340, Body } satisfies DrawDialog
