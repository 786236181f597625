// Desks and plans that are due, and desks that have gone quiet. Each can be muted.
import { useMemo, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { useStaleDesks } from '../../focusLists/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { openDesk, titleOfDesk } from '../nodeList.tsx'
import styles from './AttentionView.module.css'
import { collectDueNudges, type DueNudge, isMuted, muteNudge, setMutes, useMuteStore } from './nudges.ts'

const MOST = 3

export function Nudges({ nodes, now }: { nodes: readonly Node[]; now: number }) {
  const mutes = useMuteStore((state) => state.mutes)
  const stale = useStaleDesks()
  const [showsAll, setShowsAll] = useState(false)
  const nudges = useMemo(() => {
    const quiet = stale.map(
      ({ id, title, daysQuiet, lastActivityMs }): DueNudge => ({
        key: `stale-desk:${id}`,
        kind: 'stale-desk',
        id,
        title: titleOfDesk({ title }),
        line: `Quiet for ${counted(daysQuiet, 'day')}`,
        order: lastActivityMs,
        target: 'desk',
      }),
    )
    return [...collectDueNudges(nodes, now), ...quiet].filter((nudge) => !isMuted(nudge, mutes))
  }, [nodes, now, stale, mutes])
  if (!nudges.length && !mutes.length) return null
  const more = nudges.length - MOST
  return (
    <div className={styles.nudges}>
      {nudges.slice(0, showsAll ? nudges.length : MOST).map((nudge) => (
        <span key={nudge.key} className={styles.nudge}>
          <button
            type="button"
            onClick={() => (nudge.target === 'plan' ? useViewStore.getState().goProject(nudge.id) : openDesk(nudge.id))}
          >
            <SymbolIcon name={nudge.kind === 'stale-desk' ? 'bedtime' : 'schedule'} size={16} />
            <b>{nudge.title}</b>
            <small>{nudge.line}</small>
          </button>
          <IconButton small icon="notifications_off" label={`Mute “${nudge.title}”`} onClick={() => muteNudge(nudge)} />
        </span>
      ))}
      {more > 0 && (
        <Button tone="plain" small aria-expanded={showsAll} onClick={() => setShowsAll(!showsAll)}>
          {showsAll ? 'Show fewer' : `+${more} more`}
        </Button>
      )}
      {mutes.length > 0 && (
        <Button tone="plain" small onClick={() => setMutes([])}>
          Clear mutes
        </Button>
      )}
    </div>
  )
}
