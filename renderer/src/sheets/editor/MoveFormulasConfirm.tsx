// Asks before a move of whole rows or columns changes what formulas read.

import type { Line } from '../../../../shared/sheets/structure.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'

interface MoveFormulasConfirmProps {
  kind: Line
  onAutoFix: () => void
  onMoveAnyway: () => void
  onCancel: () => void
}

export const MoveFormulasConfirm = ({ kind, onAutoFix, onMoveAnyway, onCancel }: MoveFormulasConfirmProps) => (
  <Dialog
    title="This move affects formulas"
    width={520}
    onClose={onCancel}
    actions={
      <>
        <Button onClick={onCancel}>Cancel</Button>
        <Button onClick={onMoveAnyway}>Move without fixing</Button>
        <Button tone="primary" onClick={onAutoFix}>
          Auto-fix &amp; move
        </Button>
      </>
    }
  >
    <p>
      Moving this {kind === 'row' ? 'row' : 'column'} changes where some formulas point. You can auto-fix the references so every result
      stays the same, or move without changing the formula text.
    </p>
  </Dialog>
)
