// Which part of a drawing with several artboards becomes a file.
import { useState } from 'react'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import type { DrawDialog } from '../core/registry.ts'
import type { DrawExportFormat, DrawExportOptions } from '../core/services.ts'
import { useDraw } from '../shell/controls.tsx'
import { DialogEnd } from './DialogEnd.tsx'
import styles from './dialogs.module.css'

type Scope = NonNullable<DrawExportOptions['scope']>
const formatOf = ({ format }: Readonly<Record<string, unknown>>): DrawExportFormat =>
  format === 'svg' || format === 'pdf' ? format : 'png'

const Body: DrawDialog['Body'] = ({ editor, props, onClose }) => {
  const format = formatOf(props)
  const doc = useDraw(editor, (state) => state.doc)
  const { id, name } = activeArtboard(doc)
  const count = doc.artboards.length
  const choices: readonly (readonly [Scope, string])[] =
    format === 'pdf'
      ? [
          ['pages', `All ${count} artboards, one page each`],
          ['artboard', `Only the active artboard (${name})`],
        ]
      : [
          ['artboard', `The active artboard (${name})`],
          ['each', `Each artboard as its own file (${count} files)`],
          ['canvas', 'The whole canvas, every artboard in one picture'],
        ]
  const [scope, setScope] = useState<Scope>(choices[0]?.[0] ?? 'artboard')
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault()
        onClose()
        void editor.host.exportAs(format, { scope, ...(scope === 'artboard' && { artboardId: id }) })
      }}
    >
      <fieldset>
        <legend>Export {format.toUpperCase()} of:</legend>
        {choices.map(([value, label]) => (
          <label key={value}>
            <input type="radio" name="scope" checked={scope === value} onChange={() => setScope(value)} />
            {label}
          </label>
        ))}
      </fieldset>
      <DialogEnd label="Export…" onClose={onClose} />
    </form>
  )
}
export default { id: 'export', title: (props) => `Export ${formatOf(props).toUpperCase()}`, width: 400, Body } satisfies DrawDialog
