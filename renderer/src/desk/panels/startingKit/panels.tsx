import { lazy, Suspense, useState } from 'react'
import { forgetNodeCanvasOrigin, useNodeCanvasOrigin } from '../../../lib/services/deskRequests.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import type { DeskPanel } from '../panels.ts'

const StartingKitPanel = lazy(async () => ({ default: (await import('./StartingKitPanel.tsx')).StartingKitPanel }))

function StartingKit() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const origin = useNodeCanvasOrigin(deskId)
  const isEmpty = useWidgetStore((state) => state.layoutHydratedFor === deskId && !state.loadingFor && !state.widgets.length)
  // What it adds itself is no reason to go away: not everything may have worked.
  const [addingTo, setAddingTo] = useState<string | null>(null)
  if (!deskId || !origin || (!isEmpty && addingTo !== deskId)) return null
  return (
    <Suspense>
      <StartingKitPanel
        key={deskId}
        taskId={deskId}
        {...origin}
        onAdding={() => setAddingTo(deskId)}
        onDismiss={() => forgetNodeCanvasOrigin(deskId)}
      />
    </Suspense>
  )
}

export const panels: DeskPanel[] = [{ name: 'starting-kit', component: StartingKit }]
