// The dialog for whatever `openNodeDetails` was last asked to show.
import { closeNodeDetails, useNodeDetailsStore } from '../../lib/services/nodeDetails.ts'
import { useOpenDeskId } from '../../lib/services/openDesk.ts'
import { NodeDetailsDialog } from './NodeDetailsDialog.tsx'

export default function OpenNodeDetails() {
  const request = useNodeDetailsStore((state) => state.request)
  const openDeskId = useOpenDeskId()
  return request && <NodeDetailsDialog request={request} openDeskId={openDeskId} onClose={closeNodeDetails} />
}
