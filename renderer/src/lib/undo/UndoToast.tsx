// Says what was just done, with Undo at hand, and what was undone or done again.
import { useEffect } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { Button } from '../kit/Button.tsx'
import { IconButton } from '../kit/IconButton.tsx'
import { FloatingCard } from '../view/FloatingCard.tsx'
import styles from './UndoToast.module.css'
import { type UndoToast as Toast, useUndoStore } from './undo.ts'

function wordsOf(toast: Toast): string {
  if ('entry' in toast) return toast.label
  const done = toast.kind === 'undo' ? 'Undid' : 'Redid'
  return `${toast.failed ? `Could not ${toast.kind}` : done} ${toast.label}`
}

export default function UndoToast() {
  const toast = useUndoStore((state) => state.toast)
  const undo = useUndoStore((state) => state.undo)
  const dismiss = useUndoStore((state) => state.dismissToast)

  useEffect(() => {
    if (!toast) return
    const timer = setTimeout(dismiss, toast.kind === 'action' || ('failed' in toast && toast.failed) ? 7000 : 2500)
    return () => clearTimeout(timer)
  }, [toast, dismiss])

  if (!toast) return null
  const entry = toast.kind === 'action' ? toast.entry : null
  const icon = 'entry' in toast ? (toast.entry.toastIcon ?? 'delete') : toast.failed ? 'error' : toast.kind
  const action = entry?.toastAction
  return (
    <FloatingCard priority="toast" className={styles.toast} role="status" data-testid="undo-toast">
      <SymbolIcon name={icon} className={styles.icon} />
      <span className={styles.label} data-testid="undo-toast-label">
        {wordsOf(toast)}
      </span>
      {action && (
        <Button
          tone="plain"
          data-testid="undo-toast-action"
          onClick={() => {
            action.run()
            dismiss()
          }}
        >
          {action.label}
        </Button>
      )}
      {entry && (
        <>
          <Button tone="plain" icon="undo" data-testid="undo-toast-undo" onClick={() => void undo(true)}>
            Undo
          </Button>
          <IconButton small icon="close" label="Dismiss" onClick={dismiss} />
        </>
      )}
    </FloatingCard>
  )
}
