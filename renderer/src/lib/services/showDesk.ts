// Goes to a desk and waits until its widgets are there, since whatever follows looks for them.
import { useNodeStore } from '../stores/nodes.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { useViewStore } from '../view/viewStore.ts'

const LONGEST = 5000

const isThere = (deskId: string) => {
  const { layoutHydratedFor, loadError } = useWidgetStore.getState()
  return layoutHydratedFor === deskId || loadError !== null
}

export async function showDesk(deskId: string): Promise<void> {
  const { view, goTask } = useViewStore.getState()
  if (useNodeStore.getState().activeTaskId !== deskId) useNodeStore.getState().setActive(deskId)
  if (view.kind !== 'task' || view.taskId !== deskId) goTask(deskId)
  if (isThere(deskId)) return
  await new Promise<void>((done) => {
    const end = () => {
      clearTimeout(timer)
      stop()
      done()
    }
    const timer = setTimeout(end, LONGEST)
    const stop = useWidgetStore.subscribe(() => isThere(deskId) && end())
  })
}
