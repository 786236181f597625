// Desk screens draw the active desk, while going back, a tab or a restart only changes the view: this keeps the two together.
import { useEffect } from 'react'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'

const deskOf = (view: View) => (view.kind === 'task' ? view.taskId : view.kind === 'project-dashboard' ? view.projectId : null)

export function useDeskOfView() {
  const desk = useViewStore((state) => deskOf(state.view))
  // One that was thrown away and comes back while its place is still open.
  const isBack = useNodeStore(({ activeTaskId, nodes }) => !activeTaskId && nodes.some(({ id }) => id === desk))
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const { activeTaskId, setActive } = useNodeStore.getState()
    if (desk && desk !== activeTaskId) setActive(desk)
  }, [desk, isBack])
}
