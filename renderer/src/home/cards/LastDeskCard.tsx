// The desk the user worked on last, as it looks.

import { useEffect, useRef, useState } from 'react'
import type { ActivityEvent } from '../../../../shared/records/focus.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { useNow } from '../../focusLists/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { DeskMiniPreview } from '../../lib/widgetPreview/DeskMiniPreview.tsx'
import { useLiveNode, useNodesLoaded } from '../actions/openNode.ts'
import { Empty, HomeCard } from './HomeCard.tsx'
import styles from './LastDeskCard.module.css'

const TRAIL_LENGTH = 200
/** Of a wide desk the upper left corner, where reading begins: the whole would be too small to know again. */
const CORNER = { width: 600, height: 440 }

function cornerOf(widgets: readonly Widget[]): readonly Widget[] {
  const left = Math.min(...widgets.map(({ x }) => x))
  const top = Math.min(...widgets.map(({ y }) => y))
  return widgets.filter(({ x, y }) => x < left + CORNER.width && y < top + CORNER.height)
}
const textOf = (value: unknown) => (typeof value === 'string' && value.trim() ? value : null)

/** The newest entry that names a desk, and the page that was open last anywhere. */
export function readTrail(trail: readonly ActivityEvent[]) {
  const last = trail.find(({ taskId }) => taskId)
  const visit = trail.find(({ kind }) => kind === 'browser_nav')?.payload
  return { deskId: last?.taskId ?? null, at: last?.ts ?? 0, page: textOf(visit?.title) ?? textOf(visit?.host) }
}

export function LastDeskCard() {
  const [trail, setTrail] = useState<readonly ActivityEvent[] | null>(null)
  // What is done on desks shows in their list.
  const nodes = useNodeStore((state) => state.nodes)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the nodes say when to ask again
  useEffect(() => {
    let wanted = true
    api.trail.recent(null, 0, TRAIL_LENGTH).then(
      (found) => wanted && setTrail(found),
      () => wanted && setTrail([]),
    )
    return () => {
      wanted = false
    }
  }, [nodes])
  const now = useNow()
  const { deskId, at, page } = readTrail(trail ?? [])
  const desk = useLiveNode(deskId)
  const loaded = useNodesLoaded() && trail !== null
  const resume = () => desk && openDeskById(desk.id)
  return (
    <HomeCard title="Where was I" icon="undo" tone="sky" data-testid="home-where-was-i">
      {desk ? (
        <div className={styles.desk}>
          <div className={styles.words}>
            <b>{desk.title || 'Untitled desk'}</b>
            <p>
              {formatTimeAgo(at, now)}
              {page && ` · last page: ${page}`}
            </p>
            <Button data-testid="home-where-was-i-resume" onClick={resume}>
              Resume
            </Button>
          </div>
          <DeskPicture key={desk.id} deskId={desk.id} />
        </div>
      ) : (
        loaded && <Empty>No trail yet. Work a little and this widget will remember for you.</Empty>
      )}
    </HomeCard>
  )
}

function DeskPicture({ deskId }: { deskId: string }) {
  const place = useRef<HTMLDivElement>(null)
  const [widgets, setWidgets] = useState<readonly Widget[] | null>(null)
  const [size, setSize] = useState({ width: 0, height: 0 })
  useEffect(() => {
    let wanted = true
    api.widgets.listByTask(deskId).then(
      (found) => wanted && setWidgets(cornerOf(found)),
      () => {},
    )
    const own = place.current
    const measure = () => {
      const box = own?.getBoundingClientRect()
      setSize({ width: toStyleLength(box?.width ?? 0), height: toStyleLength(box?.height ?? 0) })
    }
    const observer = new ResizeObserver(measure)
    if (own) observer.observe(own)
    return () => {
      wanted = false
      observer.disconnect()
    }
  }, [deskId])
  // An empty desk has nothing to be known by.
  if (widgets?.length === 0) return null
  return (
    <div className={styles.picture} ref={place} aria-hidden="true">
      {widgets && size.width > 0 && <DeskMiniPreview widgets={widgets} {...size} padding={8} />}
    </div>
  )
}
