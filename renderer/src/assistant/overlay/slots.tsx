// The place of the assistant in the window's frame. Its panel loads when it is first opened.
import { lazy, Suspense } from 'react'
import type { Slot } from '../../lib/view/slot.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import { useOverlayHidden } from './useOverlayHidden.ts'

const AssistantOverlay = lazy(() => import('./AssistantOverlay.tsx'))

function AssistantPlace() {
  const { open, mode, width } = useAssistantPanelStore()
  const isHidden = useOverlayHidden()
  if (!open || isHidden) return null
  // At the side the room is there at once, so that the work moves only once; elsewhere the sheet keeps its distance from the edge.
  return (
    <div style={{ width: mode === 'sidebar' ? width : 'var(--space-8)', height: '100%' }}>
      <Suspense>
        <AssistantOverlay />
      </Suspense>
    </div>
  )
}

export const slots: Slot[] = [{ name: 'assistant', place: 'assistant', order: 10, component: AssistantPlace }]
