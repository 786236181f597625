// Puts all artboards in rows or columns.
import { useState } from 'react'
import type { ArtboardLayout } from '../../../../shared/draw/ops/artboards.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { movesArtWithArtboard } from '../commands/artboards.ts'
import type { DrawDialog } from '../core/registry.ts'
import { DialogEnd } from './DialogEnd.tsx'
import styles from './dialogs.module.css'

const LAYOUTS: readonly (readonly [ArtboardLayout['layout'], string, string])[] = [
  ['grid-by-row', 'Grid by row', 'grid_view'],
  ['grid-by-column', 'Grid by column', 'view_module'],
  ['row', 'Row', 'view_column'],
  ['column', 'Column', 'table_rows'],
]
const DEFAULT_SPACING = 20

const Body: DrawDialog['Body'] = ({ editor, onClose }) => {
  const [many] = useState(() => editor.doc().artboards.length)
  const [layout, setLayout] = useState<ArtboardLayout['layout']>('grid-by-row')
  const [count, setCount] = useState(String(Math.max(1, Math.ceil(Math.sqrt(many)))))
  const [spacing, setSpacing] = useState(String(DEFAULT_SPACING))
  const [rtl, setRtl] = useState(false)
  const [withArt, setWithArt] = useState(() => movesArtWithArtboard(editor.get()))
  const finish = () => {
    const gap = spacing.trim() ? Number(spacing) : Number.NaN
    onClose()
    editor.run('artboard.rearrange', {
      layout,
      count: Math.max(1, Math.round(Number(count)) || 1),
      spacing: Number.isFinite(gap) ? gap : DEFAULT_SPACING,
      rtl,
      withArt,
    })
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
      <fieldset>
        <legend>Layout</legend>
        <div className={styles.layouts}>
          {LAYOUTS.map(([value, label, icon]) => (
            <button key={value} type="button" aria-pressed={value === layout} onClick={() => setLayout(value)}>
              <SymbolIcon name={icon} size={18} />
              {label}
            </button>
          ))}
        </div>
      </fieldset>
      <div className={styles.pairs}>
        <TextField
          label={layout === 'grid-by-column' ? 'Rows' : 'Columns'}
          type="number"
          min={1}
          max={many}
          disabled={!layout.startsWith('grid')}
          value={count}
          onChange={setCount}
        />
        <TextField label="Spacing (px)" type="number" value={spacing} onChange={setSpacing} />
      </div>
      <fieldset>
        <Check label="Right-to-left layout" checked={rtl} onChange={setRtl} />
        <Check label="Move artwork with artboard" checked={withArt} onChange={setWithArt} />
      </fieldset>
      <DialogEnd onClose={onClose} />
    </form>
  )
}
export default { id: 'artboard-rearrange', title: 'Rearrange All Artboards', width: 400, Body } satisfies DrawDialog
