import { closeHomeDialog, useHomeDialog } from './homeDialogs.ts'
import { QuickMeetingDialog } from './QuickMeetingDialog.tsx'
import { TranscribeOverlay } from './TranscribeOverlay.tsx'

export default function HomeDialog() {
  const open = useHomeDialog((state) => state.open)
  if (open === 'new-meeting') return <QuickMeetingDialog onClose={closeHomeDialog} />
  return open && <TranscribeOverlay onClose={closeHomeDialog} />
}
