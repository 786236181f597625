// Says what changed since the last visit, and which desks and rooms around this one need a look.
import { useEffect } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { counted } from '../../../../../shared/counted.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { FloatingCard } from '../../../lib/view/FloatingCard.tsx'
import { useViewStore } from '../../../lib/view/viewStore.ts'
import { hideLastVisit, refreshHealth, useContextHealthStore } from './contextHealth.ts'
import { HealthBadge } from './HealthBadge.tsx'
import styles from './health.module.css'

export function ContextHealthStrip({ deskId }: { deskId: string }) {
  const { lastVisit, related, health } = useContextHealthStore()
  useEffect(() => {
    if (related.length) void refreshHealth(related)
  }, [related])
  const nodes = useNodeStore(
    useShallow((state) => (related.length ? state.nodes.filter(({ id, archived }) => !archived && related.includes(id)) : [])),
  )
  const shown = nodes.filter(({ id }) => id !== deskId && (health[id]?.state ?? 'current') !== 'current')
  const isNews = !!lastVisit && lastVisit.changedEventCount > 0
  if (!isNews && !shown.length) return null
  const open = (id: string, isRoom: boolean) => {
    const { goProject, goTask } = useViewStore.getState()
    if (isRoom) return goProject(id)
    useNodeStore.getState().setActive(id)
    goTask(id)
  }
  return (
    <FloatingCard
      priority="toast"
      role="complementary"
      className={styles.strip}
      aria-label="Since your last visit"
      data-floating-menu
      data-edge-pan-quiet
      data-testid="context-health-strip"
    >
      {isNews && (
        <p>
          <SymbolIcon name="update" size={16} />
          <span>
            Caught you up on {counted(lastVisit.changedEventCount, 'change')} since your last visit
            {lastVisit.decisionsAtRisk.length > 0 && <em> affecting {counted(lastVisit.decisionsAtRisk.length, 'decision')}</em>}
          </span>
          <HealthBadge state={lastVisit.state} />
        </p>
      )}
      {shown.length > 0 && (
        <p>
          <SymbolIcon name="hub" size={16} /> Related
          {shown.map(({ id, title, kind }) => (
            <button
              key={id}
              type="button"
              className={styles.related}
              data-tip={`Open ${title || 'Untitled desk'}`}
              onClick={() => open(id, kind === 'folder')}
            >
              <span>{title || 'Untitled desk'}</span>
              <HealthBadge state={health[id]?.state ?? 'current'} />
            </button>
          ))}
        </p>
      )}
      <IconButton small icon="close" label="Dismiss" onClick={hideLastVisit} />
    </FloatingCard>
  )
}
