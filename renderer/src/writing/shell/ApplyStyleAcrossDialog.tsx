// Asks before the look of some words becomes the look of the whole document.
import type { Editor } from '@tiptap/core'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { applyStyleEverywhere, describeCapturedStyle, type StyleCapture } from '../textStyle.ts'
import styles from './SelectionTools.module.css'

interface ApplyStyleAcrossDialogProps {
  editor: Editor
  capture: StyleCapture
  onClose: () => void
}

export function ApplyStyleAcrossDialog({ editor, capture, onClose }: ApplyStyleAcrossDialogProps) {
  const items = describeCapturedStyle(capture.style)
  return (
    <Dialog
      title="Apply this style across the document"
      closeOnBackdrop
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          {items.length > 0 && (
            <Button
              tone="primary"
              onClick={() => {
                onClose()
                applyStyleEverywhere(editor, capture)
              }}
            >
              Apply to whole document
            </Button>
          )}
        </>
      }
    >
      {items.length ? (
        <>
          Every piece of text in the document will be set to match the selected text. This affects the whole document and can be undone with
          Cmd or Ctrl Z.
          <div className={styles.chips}>
            {items.map((item) => (
              <Chip key={item}>{item}</Chip>
            ))}
          </div>
        </>
      ) : (
        'This selection has no character formatting to apply. Style some text first, keep it selected, then try again.'
      )}
    </Dialog>
  )
}
