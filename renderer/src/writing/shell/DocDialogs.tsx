// The small dialogs of the Tools menu.
import type { Editor } from '@tiptap/core'
import { type AccessibilityIssue, checkDocAccessibility } from '../../../../shared/writing/accessibility.ts'
import type { TextNode } from '../../../../shared/writing/tree.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { countWords, textOf } from '../words.ts'
import styles from './DocDialogs.module.css'

interface DocDialogProps {
  editor: Editor
  onClose: () => void
}

export function WordCountDialog({ editor, onClose }: DocDialogProps) {
  const text = textOf(editor.state.doc)
  const rows = [
    ['Words', countWords(text)],
    ['Characters', text.length],
    ['Characters excluding spaces', text.replace(/\s/g, '').length],
  ] as const
  return (
    <OfficeDialog title="Word count" width={320} onClose={onClose}>
      <dl className={styles.counts}>
        {rows.map(([label, count]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{count.toLocaleString()}</dd>
          </div>
        ))}
      </dl>
    </OfficeDialog>
  )
}

export function AccessibilityCheckDialog({ editor, onClose }: DocDialogProps) {
  const issues: AccessibilityIssue[] = checkDocAccessibility(editor.getJSON() as TextNode)
  return (
    <OfficeDialog title="Accessibility check" width={320} onClose={onClose}>
      {!issues.length && <p>No accessibility issues found.</p>}
      {issues.map(({ severity, text }) => (
        <p key={text} className={styles.issue} data-severity={severity}>
          <SymbolIcon name={severity === 'error' ? 'error' : 'warning'} size={16} />
          {text}
        </p>
      ))}
    </OfficeDialog>
  )
}
