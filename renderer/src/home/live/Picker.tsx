// The frame of the lists from which a live card gets its content.
import type { ReactNode } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import styles from '../grid/SetUpDialog.module.css'
import type { SlotConfig } from '../types.ts'

export interface PickerProps {
  /** null: nothing was chosen. */
  answer: (config: SlotConfig | null) => void
}

interface Props {
  label: string
  title: string
  search?: { placeholder: string; value: string; onChange: (value: string) => void }
  /** Stands where there are no rows. */
  said?: string | false | null
  onBack?: () => void
  onCancel: () => void
  children?: ReactNode
}

export const Picker = ({ label, title, search, said, onBack, onCancel, children }: Props) => (
  <Dialog
    title={title}
    label={label}
    z={260}
    onClose={onCancel}
    actions={
      <>
        {onBack && (
          <Button tone="plain" onClick={onBack}>
            ‹ Back
          </Button>
        )}
        <Button onClick={onCancel}>Cancel</Button>
      </>
    }
  >
    {search && <TextField autoFocus aria-label={search.placeholder} {...search} />}
    <div className={styles.list}>
      {children}
      {said && <p>{said}</p>}
    </div>
  </Dialog>
)
