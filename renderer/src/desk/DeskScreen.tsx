// The screen of the desk that is open: the canvas, or another way to look at the same widgets.
import { useEffect, useState } from 'react'
import { api } from '../lib/api/index.ts'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { startNewDeskFlow } from '../lib/services/newDesk.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'
import { DeskCanvas } from './canvas/DeskCanvas.tsx'
import styles from './DeskScreen.module.css'
import { FullView } from './frame/FullView.tsx'
import { DeskMenus } from './menus/DeskMenus.tsx'
import { deskPanels } from './panels/panels.ts'
import { useDeskViewMode } from './stores/viewMode.ts'
import { useDeskView } from './views/deskViews.ts'
import { listenToViewKeys } from './views/viewKeys.ts'
import { WorkcentreHeader } from './views/workcentre/WorkcentreHeader.tsx'

const NoDesk = ({ isGone }: { isGone?: boolean }) => (
  <div className={styles.place}>
    <EmptyState
      icon="desk"
      title={isGone ? 'This desk is not here any more' : 'No desk is open'}
      action={
        <Button tone="primary" icon="add" onClick={() => startNewDeskFlow()}>
          New desk
        </Button>
      }
    >
      {isGone
        ? 'If you deleted it, it can be brought back from Trash. If somebody shared it with you, they may have ended that.'
        : 'Every piece of work gets a desk of its own.'}
    </EmptyState>
  </div>
)

/** A tab, a link or the last run may lead to a desk that has been deleted since. */
function useIsGone(deskId: string | null) {
  const isListed = useNodeStore((state) => state.nodes.some((node) => node.id === deskId))
  const [gone, setGone] = useState<string | null>(null)
  useEffect(() => {
    if (!deskId || isListed) return
    let left = false
    // Not every desk is listed: one of another organisation is not, nor one made a moment ago.
    api.nodes.get(deskId).then(
      (node) => !left && setGone(!node || node.trashedAt ? deskId : null),
      () => {},
    )
    return () => {
      left = true
    }
  }, [deskId, isListed])
  return !isListed && gone !== null && gone === deskId
}

export default function DeskScreen() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const View = useDeskView(deskId ?? '')
  useEffect(() => {
    if (!deskId) return
    void useWidgetStore.getState().loadForTask(deskId)
    useWidgetLinkStore
      .getState()
      .loadForTask(deskId)
      .catch((error: unknown) => console.warn('[desk] the wires were not read', error))
  }, [deskId])
  useEffect(
    () => () => {
      useWidgetStore.getState().clear()
      useWidgetLinkStore.getState().clear()
    },
    [],
  )
  const isCovered = !!View
  const isFull = useWidgetStore((state) => state.focusedWidgetId !== null)
  const isTiled = useDeskViewMode(deskId ?? '') === 'workcentre'
  const isCanvas = !isCovered && !isTiled
  useEffect(() => (isCanvas ? undefined : listenToViewKeys()), [isCanvas])
  // Once it has been shown it stays below the other views: its pages stay loaded, and what is written there stays as it is.
  const [hasCanvas, setHasCanvas] = useState(!isCovered)
  if (!isCovered && !hasCanvas) setHasCanvas(true)
  const isGone = useIsGone(deskId)
  if (!deskId || isGone) return <NoDesk isGone={isGone} />
  return (
    <>
      {hasCanvas && <DeskCanvas isCovered={isCovered} isTiled={isTiled} />}
      {isTiled && <WorkcentreHeader deskId={deskId} />}
      {View && (
        <div className={styles.view} inert={isFull}>
          <View />
        </div>
      )}
      {deskPanels.map(({ name, everywhere, component: Panel }) => (everywhere || isCanvas) && <Panel key={name} />)}
      <FullView isOverList={isCovered} />
      <DeskMenus />
    </>
  )
}
