import { provideNewDeskDialog } from '../../lib/services/newDesk.ts'
import { openNodeDetails } from '../../lib/services/nodeDetails.ts'

export function offerNewDeskDialog() {
  provideNewDeskDialog((parentId) => openNodeDetails({ kind: 'task', parentId }))
}
