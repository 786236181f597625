// In the top bar, while a desk is open: how it is shown.
import { useOpenDeskId } from '../../../lib/services/openDesk.ts'
import { DeskViewSelector } from './DeskViewSelector.tsx'

export function OpenDeskView() {
  const deskId = useOpenDeskId()
  return deskId && <DeskViewSelector key={deskId} taskId={deskId} />
}
