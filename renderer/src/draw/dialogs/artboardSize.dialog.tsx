// Another size for the active artboard, with the artwork pinned at one of its points.
import { useId, useState } from 'react'
import { activeArtboard, type ResizeAnchor } from '../../../../shared/draw/ops/artboards.ts'
import { TextField } from '../../lib/kit/Field.tsx'
import controls from '../controls/controls.module.css'
import type { DrawDialog } from '../core/registry.ts'
import { LEAST_SIDE, MOST_SIDE, sideOf } from './artboardFigures.ts'
import { DialogEnd } from './DialogEnd.tsx'
import styles from './dialogs.module.css'

const ANCHORS: readonly (readonly [ResizeAnchor, string])[] = [
  ['nw', 'top left'],
  ['n', 'top'],
  ['ne', 'top right'],
  ['w', 'left'],
  ['c', 'centre'],
  ['e', 'right'],
  ['sw', 'bottom left'],
  ['s', 'bottom'],
  ['se', 'bottom right'],
]

const Body: DrawDialog['Body'] = ({ editor, onClose }) => {
  const [size, setSize] = useState(() => {
    const { h, w } = activeArtboard(editor.doc())
    return { w: String(w), h: String(h) }
  })
  const [anchor, setAnchor] = useState<ResizeAnchor>('nw')
  const group = useId()
  const field = (label: string, side: 'w' | 'h') => (
    <TextField
      label={label}
      type="number"
      min={LEAST_SIDE}
      max={MOST_SIDE}
      value={size[side]}
      onChange={(text) => setSize({ ...size, [side]: text })}
    />
  )
  return (
    <form
      className={styles.form}
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        onClose()
        editor.run('document.resize', { w: sideOf(size.w), h: sideOf(size.h), anchor })
      }}
    >
      <div className={styles.pairs}>
        {field('Width', 'w')}
        {field('Height', 'h')}
      </div>
      <fieldset>
        <legend>Anchor</legend>
        <div className={controls.points}>
          {ANCHORS.map(([point, name]) => (
            <input
              key={point}
              type="radio"
              name={group}
              aria-label={`Anchor ${name}`}
              data-tip={`Anchor ${name}`}
              checked={point === anchor}
              onChange={() => setAnchor(point)}
            />
          ))}
        </div>
      </fieldset>
      <p>
        Changing the artboard resizes the canvas only — the artwork stays pinned at the anchor, and painted pixels are kept at their size,
        never stretched.
      </p>
      <DialogEnd label="Resize" onClose={onClose} />
    </form>
  )
}
export default { id: 'artboard-size', title: 'Artboard Size', width: 360, Body } satisfies DrawDialog
