// Which page of a PDF comes into the drawing.
import { useState } from 'react'
import { TextField } from '../../lib/kit/Field.tsx'
import type { DrawDialog } from '../core/registry.ts'
import { DialogEnd } from '../dialogs/DialogEnd.tsx'
import styles from '../dialogs/dialogs.module.css'
import own from './files.module.css'

const Body: DrawDialog['Body'] = ({ editor, onClose, props }) => {
  const name = typeof props.name === 'string' ? props.name : 'PDF'
  const pages = typeof props.pages === 'number' ? props.pages : 1
  const [text, setText] = useState('1')
  const page = Number(text)
  const isThere = text.trim() !== '' && Number.isInteger(page) && page >= 1 && page <= pages
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault()
        if (!isThere) return
        onClose()
        editor.run('file.placePdfPage', { page, template: props.template === true })
      }}
    >
      <p>
        {name} has {pages} pages. Choose the page to place; it is placed as an image of that page.
      </p>
      <div className={own.page}>
        <TextField label="Page" type="number" min={1} max={pages} step={1} autoFocus value={text} onChange={setText} />
        <span>of {pages}</span>
      </div>
      <DialogEnd label="Place" disabled={!isThere} onClose={onClose} />
    </form>
  )
}
export default { id: 'place-pdf-page', title: 'Place a PDF page', width: 380, Body } satisfies DrawDialog
