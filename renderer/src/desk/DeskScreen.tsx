// The screen of the desk that is open: the canvas, or another way to look at the same widgets.
import { useEffect } from 'react'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { startNewDeskFlow } from '../lib/services/newDesk.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { DeskCanvas } from './canvas/DeskCanvas.tsx'
import styles from './DeskScreen.module.css'
import { DeskMenus } from './menus/DeskMenus.tsx'
import { deskPanels } from './panels/panels.ts'
import { useDeskView } from './views/deskViews.ts'

const NoDesk = () => (
  <div className={styles.place}>
    <EmptyState
      icon="desk"
      title="No desk is open"
      action={
        <Button tone="primary" icon="add" onClick={() => startNewDeskFlow()}>
          New desk
        </Button>
      }
    >
      Every piece of work gets a desk of its own.
    </EmptyState>
  </div>
)

export default function DeskScreen() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const View = useDeskView(deskId ?? '')
  useEffect(() => {
    if (deskId) void useWidgetStore.getState().loadForTask(deskId)
  }, [deskId])
  useEffect(() => () => useWidgetStore.getState().clear(), [])
  if (!deskId) return <NoDesk />
  return (
    <>
      {View ? <View /> : <DeskCanvas />}
      {deskPanels.map(({ name, everywhere, component: Panel }) => (everywhere || !View) && <Panel key={name} />)}
      <DeskMenus />
    </>
  )
}
