// The desk that is open on the screen, for everything that puts something on "this desk".
import { useNodeStore } from '../stores/nodes.ts'
import { useViewStore } from '../view/viewStore.ts'

export function openDeskId(): string | null {
  const { view } = useViewStore.getState()
  return view.kind === 'task' ? (useNodeStore.getState().activeTaskId ?? view.taskId) || null : null
}

export function useOpenDeskId(): string | null {
  const shown = useViewStore(({ view }) => (view.kind === 'task' ? view.taskId : null))
  const active = useNodeStore((state) => state.activeTaskId)
  return shown === null ? null : (active ?? shown) || null
}
