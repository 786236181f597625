// Takes a message into Focus; once it is there, leads to it and completes it.
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { closeActionFor } from '../../../../shared/workItems/intents.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { closeTask } from '../../workItems/index.ts'

export function MessageFocusButton({ marked, onCapture }: { marked: WorkItem | null; onCapture: () => void }) {
  if (!marked) {
    return (
      <IconButton
        small
        icon="notifications"
        label="Add to Focus"
        data-tip="Add to Focus — you choose how it's filed (Respond by default)"
        onClick={onCapture}
      />
    )
  }
  const title = marked.title || 'this message'
  const { label, state } = closeActionFor(marked.intentClass)
  return (
    <>
      <IconButton
        small
        on
        icon="notifications_active"
        label="In Focus — open it"
        data-tip={`In Focus: “${title}” — click to open it`}
        onClick={() => useViewStore.getState().goAttention()}
      />
      <IconButton small round icon="check_circle" label={`${label} — complete “${title}”`} onClick={() => void closeTask(marked, state)} />
    </>
  )
}
