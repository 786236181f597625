// The dialogs of a diagram.
import { useState } from 'react'
import { KeyboardShortcutsDialog, OfficeDialog, useDocumentAround } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { importMermaid } from '../actions/interchange.ts'
import { insertGraph } from '../actions/shapes.ts'
import { DiagramDataDialog } from '../data/DataDialog.tsx'
import type { DiagramContext } from '../editor/context.ts'
import { CANVAS_KEYS } from '../editor/keys.ts'
import { useDiagram } from '../editor/session.ts'
import styles from './dialogs.module.css'
import { type InsertMode, InsertModePicker } from './InsertModePicker.tsx'
import { DIAGRAM_TEMPLATES, diagramTemplate } from './templates.ts'

interface DialogProps {
  context: DiagramContext
  onClose: () => void
}

const SAMPLE = ['flowchart TD', 'A[Start] --> B{Approved?}', 'B -->|Yes| C[Ship it]', 'B -->|No| D[Revise]', 'D --> B'].join('\n  ')

export function MermaidImportDialog({ context, onClose }: DialogProps) {
  const [text, setText, forget] = useKeptWords(`Mermaid for ${useDocumentAround()}`, SAMPLE)
  const [mode, setMode] = useState<InsertMode>('add')
  const [warnings, setWarnings] = useState<readonly string[]>([])
  const run = () => {
    const next = importMermaid(context.session, text, mode)
    setWarnings(next)
    if (next.length) return
    forget()
    onClose()
  }
  return (
    <OfficeDialog title="Import Mermaid" width={520} onClose={onClose}>
      <div className={styles.form}>
        <p>
          Paste a Mermaid flowchart, ER diagram or class diagram. Shapes, labels, line styles and subgraphs come across; the result is laid
          out automatically.
        </p>
        <textarea
          aria-label="Mermaid text"
          spellCheck={false}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => event.key !== 'Escape' && event.stopPropagation()}
        />
        <InsertModePicker mode={mode} setMode={setMode} />
        {warnings.length > 0 && (
          <ul className={styles.warnings}>
            {warnings.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        )}
        <div className={styles.actions}>
          <Button onClick={onClose}>Close</Button>
          <Button tone="primary" onClick={run}>
            Import
          </Button>
        </div>
      </div>
    </OfficeDialog>
  )
}

export function DiagramTemplatesDialog({ context, onClose }: DialogProps) {
  const [mode, setMode] = useState<InsertMode>('replace')
  const { session } = context
  return (
    <OfficeDialog title="Templates" width={520} onClose={onClose}>
      <div className={styles.form}>
        <div className={styles.templates}>
          {DIAGRAM_TEMPLATES.map(({ id, icon, label, blurb }, at) => (
            <button
              key={id}
              type="button"
              // biome-ignore lint/a11y/noAutofocus: it is what the dialog asks for, and not the choice below
              autoFocus={at === 0}
              onClick={() => {
                const body = diagramTemplate(id)
                if (body) insertGraph(session, body, mode)
                onClose()
              }}
            >
              <SymbolIcon name={icon} size={20} />
              <b>{label}</b>
              <small>{blurb}</small>
            </button>
          ))}
        </div>
        <InsertModePicker mode={mode} setMode={setMode} />
        <p>
          Need something else? Describe it to AI, build it from an Ombrix table (Data), or{' '}
          <button type="button" className={styles.link} onClick={() => session.openDialog('mermaid')}>
            paste Mermaid
          </button>
          .
        </p>
      </div>
    </OfficeDialog>
  )
}

export function DiagramDialogs({ context }: { context: DiagramContext }) {
  const open = useDiagram((state) => state.dialog)
  const onClose = () => context.session.closeDialog()
  if (open?.id === 'templates') return <DiagramTemplatesDialog context={context} onClose={onClose} />
  if (open?.id === 'mermaid') return <MermaidImportDialog context={context} onClose={onClose} />
  if (open?.id === 'data' || open?.id === 'data-widgets')
    return <DiagramDataDialog context={context} initialTab={open.id === 'data' ? 'tables' : 'widgets'} onClose={onClose} />
  if (open?.id === 'shortcuts') return <KeyboardShortcutsDialog commands={context.commands.values()} more={CANVAS_KEYS} onClose={onClose} />
  return null
}
