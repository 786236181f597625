// What a room opens with: a plan its views, any other room its desk.
import { lazy, useEffect, useRef } from 'react'
import { loadDeskScreen } from '../desk/index.ts'
import { Skeleton } from '../lib/kit/Skeleton.tsx'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { PlanDetail } from './PlanDetail.tsx'
import styles from './PlanPlace.module.css'

const DeskScreen = lazy(loadDeskScreen)

export default function PlanPlace() {
  const shown = useViewStore(({ view }) => (view.kind === 'project-dashboard' ? view.projectId : null))
  // The next screen may still be loading while this one shows its last plan.
  const last = useRef(shown)
  useEffect(() => {
    if (shown) last.current = shown
  }, [shown])
  const planId = shown ?? last.current ?? ''
  const loaded = useNodeStore((state) => state.loaded)
  const isRoom = useNodeStore(({ nodes }) => nodes.find(({ id }) => id === planId)?.isPlan === false)

  if (isRoom) return <DeskScreen />
  return (
    <div className={styles.ground}>
      <div className={styles.sheet}>
        {loaded ? <PlanDetail key={planId} planId={planId} /> : <Skeleton className={styles.loading} lines={6} />}
      </div>
    </div>
  )
}
