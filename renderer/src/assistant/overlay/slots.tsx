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
  // The room is there at once, so that the work moves only once.
  return (
    <Suspense fallback={mode === 'sidebar' && <div style={{ width }} />}>
      <AssistantOverlay />
    </Suspense>
  )
}

export const slots: Slot[] = [{ name: 'assistant', place: 'assistant', order: 10, component: AssistantPlace }]
