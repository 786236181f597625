// Asks where to open a task that has things on a desk of its own.
import type { Node } from '../../../../shared/records/node.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import styles from './TaskOpenChoiceDialog.module.css'

export interface TaskOpenChoiceDialogProps {
  task: Node
  widgetCount: number
  onOpenHere: () => void
  onGoToDesk: () => void
  onClose: () => void
}

export function TaskOpenChoiceDialog({ task, widgetCount, onOpenHere, onGoToDesk, onClose }: TaskOpenChoiceDialogProps) {
  return (
    <Dialog title={task.title || 'Untitled task'} onClose={onClose} testId="task-open-choice">
      <p>
        This task also has a desk, with {widgetCount} work {widgetCount === 1 ? 'widget' : 'widgets'}.
      </p>
      <div className={styles.choices}>
        <Choice
          icon="checklist"
          title="Open the task here"
          text="Dates, subtasks and attachments, without leaving this desk."
          onClick={onOpenHere}
        />
        <Choice icon="desk" title="Go to its desk" text="Leave this desk and open that canvas." onClick={onGoToDesk} />
      </div>
    </Dialog>
  )
}

const Choice = ({ icon, title, text, onClick }: { icon: string; title: string; text: string; onClick: () => void }) => (
  <button type="button" onClick={onClick}>
    <SymbolIcon name={icon} size={18} />
    <span>
      <b>{title}</b>
      <small>{text}</small>
    </span>
  </button>
)
