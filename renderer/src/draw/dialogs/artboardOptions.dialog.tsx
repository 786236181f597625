// Name, size and place of one artboard.
import { useState } from 'react'
import { findDrawSize } from '../../../../shared/draw/doc/olderBody.ts'
import { activeArtboard, artboardById } from '../../../../shared/draw/ops/artboards.ts'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import type { DrawDialog } from '../core/registry.ts'
import { LEAST_SIDE, MOST_SIDE, sideOf, USUAL_SIZES, wholeNumber } from './artboardFigures.ts'
import { DialogEnd } from './DialogEnd.tsx'
import styles from './dialogs.module.css'

const PRESETS = [{ value: '', label: 'Custom' }, ...USUAL_SIZES]

const Body: DrawDialog['Body'] = ({ editor, onClose, props }) => {
  const [board] = useState(() => (typeof props.id === 'string' && artboardById(editor.doc(), props.id)) || activeArtboard(editor.doc()))
  const [name, setName] = useState(board.name)
  const [isNameless, setIsNameless] = useState(false)
  const [presetId, setPresetId] = useState(board.presetId ?? '')
  const [box, setBox] = useState({ x: String(board.x), y: String(board.y), w: String(board.w), h: String(board.h) })

  const choose = (id: string) => {
    const size = findDrawSize(id)
    setPresetId(id)
    if (size) setBox({ ...box, w: String(size.w), h: String(size.h) })
  }
  const field = (label: string, side: keyof typeof box) => {
    const isSize = side === 'w' || side === 'h'
    return (
      <TextField
        label={label}
        type="number"
        {...(isSize && { min: LEAST_SIDE, max: MOST_SIDE })}
        value={box[side]}
        onChange={(text) => {
          setBox({ ...box, [side]: text })
          if (isSize) setPresetId('')
        }}
      />
    )
  }
  const finish = () => {
    const trimmed = name.trim()
    setIsNameless(!trimmed)
    if (!trimmed) return editor.status('An artboard needs a name.')
    const patch = { name: trimmed, x: wholeNumber(box.x), y: wholeNumber(box.y), w: sideOf(box.w), h: sideOf(box.h) }
    const isRenamed = trimmed !== board.name && (['x', 'y', 'w', 'h'] as const).every((side) => patch[side] === board[side])
    const label = isRenamed ? 'Rename Artboard' : 'Artboard Options'
    onClose()
    editor.run('artboard.patch', { id: board.id, label, patch: { ...patch, ...(presetId && { presetId }) } })
  }
  return (
    <form
      className={styles.form}
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        finish()
      }}
    >
      <TextField
        label="Name"
        maxLength={120}
        value={name}
        onChange={setName}
        {...(isNameless && !name.trim() && { error: 'An artboard needs a name.' })}
        {...(props.focus === 'name' && { autoFocus: true, onFocus: (event) => event.target.select() })}
      />
      <SelectField label="Preset" value={presetId} options={PRESETS} onChange={choose} />
      <div className={styles.pairs}>
        {field('Width', 'w')}
        {field('Height', 'h')}
        {field('X', 'x')}
        {field('Y', 'y')}
      </div>
      <p>Changing an artboard here never moves or scales the artwork.</p>
      <DialogEnd onClose={onClose} />
    </form>
  )
}
export default { id: 'artboard-options', title: 'Artboard Options', width: 360, Body } satisfies DrawDialog
