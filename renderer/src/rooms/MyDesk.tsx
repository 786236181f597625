// "My Desk": the desk the user works on, or those to choose from while none is open.
import { useLayoutEffect } from 'react'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { replaceView } from '../lib/view/viewStore.ts'
import DeskGallery from './DeskGallery.tsx'

export default function MyDesk() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  useLayoutEffect(() => {
    if (deskId) replaceView({ kind: 'task', taskId: deskId })
  }, [deskId])
  return deskId ? null : <DeskGallery />
}
