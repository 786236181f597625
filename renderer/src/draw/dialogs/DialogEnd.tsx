// The buttons at the foot of a dialog: the form's own, and the way out.
import { Button } from '../../lib/kit/Button.tsx'

interface DialogEndProps {
  /** What the dialog does. */
  label?: string
  disabled?: boolean
  onClose: () => void
}
export const DialogEnd = ({ label = 'OK', disabled, onClose }: DialogEndProps) => (
  <footer>
    <Button onClick={onClose}>Cancel</Button>
    <Button tone="primary" type="submit" disabled={disabled}>
      {label}
    </Button>
  </footer>
)
