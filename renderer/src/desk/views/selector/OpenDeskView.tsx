// In the top bar, while a desk is open: how it is shown.
import { useDesksNamed, useOpenDeskId } from '../../../lib/services/openDesk.ts'
import { DeskViewSelector } from './DeskViewSelector.tsx'

export function OpenDeskView() {
  const deskId = useOpenDeskId()
  const isNamed = useDesksNamed()
  return deskId && isNamed && <DeskViewSelector key={deskId} taskId={deskId} />
}
