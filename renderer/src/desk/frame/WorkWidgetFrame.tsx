// The frame around a widget on the desk. It listens to its own record and its own place, and to nothing else.
import { type MouseEvent, memo, type PointerEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { SELF_SIZED } from '../../../../shared/widgetSizes.ts'
import { useWidget, widgetById } from '../../lib/stores/widgets.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { type InsertTarget, type OuterFrame, OuterFrameContext } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBody } from '../../lib/widgetFrame/WidgetBody.tsx'
import { openSelectionMenu, openWidgetMenu } from '../menus/openMenu.ts'
import { SetupWithAiChip } from '../templates/ai/SetupWithAiChip.tsx'
import { FrameControls, FrameTitle } from './FrameControls.tsx'
import { addFrameElement, placeFrame, restingStyle } from './frameElements.ts'
import { frameMenuHooks, keepInsertTarget, selectionAround } from './frameMenu.ts'
import { markFrame, setHoveredFrame, useIsAwake } from './frameState.ts'
import { glowWhileFresh } from './freshGlow.ts'
import { enliven, useIsLive } from './liveFrames.ts'
import { type Place, usePlace } from './places.ts'
import styles from './WorkWidgetFrame.module.css'

/** A widget that only moved shows the same body. */
const unseen = new Set([
  'x',
  'y',
  'zIndex',
  'updatedAt',
  'width',
  'height',
  'parentSectionId',
  'pinnedScreenX',
  'pinnedScreenY',
  'pinnedZone',
])
interface Shown {
  widget: Widget
  atRest?: boolean
}
const sameBody = ({ widget: a, ...was }: Shown, { widget: b, ...is }: Shown) =>
  was.atRest === is.atRest && (a === b || (Object.keys(a) as (keyof Widget)[]).every((key) => unseen.has(key) || Object.is(a[key], b[key])))
const Body = memo(WidgetBody, sameBody)

export const WorkWidgetFrame = memo(function WorkWidgetFrame({ id }: { id: string }) {
  const widget = useWidget(id)
  const place = usePlace(id)
  const live = useIsLive(id)
  return widget && place && <FrameAt widget={widget} place={place} atRest={!live} />
})

/** `place`: on the desk in its own units, or on the screen for a pinned widget. */
export function FrameAt({
  widget,
  place,
  atRest,
}: Shown & { place: Pick<Place, 'x' | 'y' | 'width' | 'height' | 'zIndex'> & { as?: Place['as'] } }) {
  const element = useRef<HTMLDivElement>(null)
  const { id, kind, color, createdAt } = widget
  // The first place comes with the element; later ones are written to it, so that React never undoes a gesture.
  const [first] = useState(() => restingStyle(place))
  useLayoutEffect(() => (element.current ? addFrameElement(id, element.current) : undefined), [id])
  useEffect(() => (element.current ? glowWhileFresh(element.current, createdAt, 'widget') : undefined), [createdAt])
  const { x, y, width, height, zIndex } = place
  const isTile = place.as === 'tile'
  const isPlaced = useRef(false)
  useLayoutEffect(() => {
    if (isPlaced.current) placeFrame(id, { x, y, width, height })
    else markFrame(id)
    isPlaced.current = true
  }, [id, x, y, width, height])
  useLayoutEffect(() => {
    if (element.current) element.current.style.zIndex = String(Math.max(1, zIndex))
  }, [zIndex])
  useLayoutEffect(() => {
    if (color) element.current?.style.setProperty('--paper', color)
    else element.current?.style.removeProperty('--paper')
  }, [color])

  const insertTarget = useRef<InsertTarget | null>(null)
  const outer = useMemo<OuterFrame>(
    () => ({
      Title: FrameTitle,
      Controls: FrameControls,
      openMenu(at, request = {}) {
        const latest = widgetById(id)
        const selected = selectionAround(id)
        if (selected) return openSelectionMenu(selected, at)
        const { rows: contributions, ...detail } = request
        if (latest) openWidgetMenu(latest, at, frameMenuHooks(latest, insertTarget.current), { ...detail, contributions })
      },
      setInsertTarget(target) {
        insertTarget.current = target
        keepInsertTarget(id, target)
      },
    }),
    [id],
  )
  const onContextMenu = (event: MouseEvent) => {
    if (event.defaultPrevented || isEditableTarget(event.target)) return
    event.preventDefault()
    event.stopPropagation()
    outer.openMenu(event)
  }
  // A pointer that only passes by while the desk moves wakes nothing. "Enter" is never told when what lay under the pointer has just
  // been replaced, as by a body that comes alive; "over" is.
  const onPointerOver = ({ buttons }: PointerEvent) => {
    if (!buttons && setHoveredFrame(id)) enliven(id)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only wakes the buttons inside, which have keys of their own
    <div
      ref={element}
      className={styles.frame}
      style={first}
      data-widget-id={id}
      data-widget-kind={kind}
      {...(color && kind !== 'sticky' && kind !== 'card' && { 'data-coloured': '' })}
      {...(isTile && { tabIndex: 0, role: 'group', 'aria-label': widgetDisplayTitle(widget), 'data-tile': '' })}
      // Whoever works in a widget near the edge of the desk does not want to travel.
      data-edge-pan-quiet
      onPointerOver={onPointerOver}
      // What is dragged over it asks the live body whether it takes that.
      onDragEnter={() => enliven(id)}
      onPointerLeave={({ buttons }) => !buttons && setHoveredFrame(null)}
      onContextMenu={onContextMenu}
    >
      <div className={styles.paper}>
        <OuterFrameContext value={outer}>
          <Body widget={widget} atRest={atRest} />
        </OuterFrameContext>
      </div>
      <Invitation widget={widget} />
      {(isTile || !SELF_SIZED.has(kind)) && <ResizeEdges id={id} edges={isTile ? TILE_EDGES : EDGES} />}
    </div>
  )
}

/** It comes with the other tools of the frame. */
const Invitation = ({ widget }: { widget: Widget }) => useIsAwake(widget.id) && <SetupWithAiChip widget={widget} />

const EDGES = ['n', 'e', 's', 'w', 'ne', 'nw', 'se', 'sw'] as const
/** A tile grows to the right and downwards. */
const TILE_EDGES = ['e', 's', 'se'] as const

function ResizeEdges({ id, edges }: { id: string; edges: readonly string[] }) {
  return useIsAwake(id) && edges.map((edge) => <i key={edge} className={styles.edge} data-resize={edge} data-web-occluder />)
}
