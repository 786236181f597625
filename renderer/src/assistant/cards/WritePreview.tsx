// What would be written into something that is there already: its beginning on the card, all of it in a dialog.
import { useState } from 'react'
import { cutText } from '../../../../shared/cutText.ts'
import { markdownWords } from '../../../../shared/markdown/markdownWords.ts'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { renderLightMarkdown } from './LightMarkdown.tsx'
import styles from './previews.module.css'

const SHORT = 400

interface WritePreviewProps {
  label: string
  text: string
  mode: 'replace' | 'append'
  isMarkdown: boolean
}

export function WritePreview({ label, text, mode, isMarkdown }: WritePreviewProps) {
  const [open, setOpen] = useState(false)
  const length = `${text.length.toLocaleString()} characters`
  return (
    <>
      <button
        type="button"
        className={styles.write}
        data-tip="Read the full text"
        onClick={(event) => {
          event.stopPropagation()
          setOpen(true)
        }}
      >
        <span className={styles.writeHead}>
          <strong>{label}</strong>
          <small>{mode === 'replace' ? 'replaces' : 'adds to'}</small>
        </span>
        <span className={styles.clamped}>{cutText(isMarkdown ? markdownWords(text) : text, SHORT) || '(no text)'}</span>
        <small className={styles.more}>{text.length > SHORT ? `Read all ${length}` : 'Read in full'}</small>
      </button>
      {open && (
        <Dialog
          title={label}
          label={`What will be written to ${label}`}
          width={520}
          corner={<IconButton icon="close" label="Close" onClick={() => setOpen(false)} />}
          onClose={() => setOpen(false)}
        >
          <p className={styles.about}>
            {mode === 'replace' ? 'replaces what is there' : 'adds to what is there'} · {length}
          </p>
          <div className={styles.whole}>{isMarkdown ? renderLightMarkdown(text) : <pre>{text}</pre>}</div>
        </Dialog>
      )}
    </>
  )
}
