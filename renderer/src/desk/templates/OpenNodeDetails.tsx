// The dialog for whatever `openNodeDetails` was last asked to show.
import { closeNodeDetails, useNodeDetailsStore } from '../../lib/services/nodeDetails.ts'
import { useOpenDeskId } from '../../lib/services/openDesk.ts'
import { NodeDetailsDialog } from './NodeDetailsDialog.tsx'

export default function OpenNodeDetails() {
  const request = useNodeDetailsStore((state) => state.request)
  const openDeskId = useOpenDeskId()
  if (!request) return null
  // "New desk" may be asked for while another one is being edited, and must not begin with its words.
  const subject = 'node' in request ? request.node.id : request.kind
  return <NodeDetailsDialog key={subject} request={request} openDeskId={openDeskId} onClose={closeNodeDetails} />
}
