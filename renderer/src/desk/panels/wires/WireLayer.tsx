// The wires between widgets. It lies below the widgets in the layer that pans and zooms, so it draws in units of the desk.
import { memo, type PointerEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { Rect, Spot } from '../../../../../shared/placement/types.ts'
import type { WidgetLink, WireType } from '../../../../../shared/records/widget.ts'
import { join } from '../../../lib/kit/join.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { useWireRunStatusStore } from '../../../lib/stores/wireStatus.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { toDesk } from '../../canvas/surface.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { allPlaces, placeOf, usePlace } from '../../frame/places.ts'
import { wireCurve } from './curve.ts'
import { WireEditor } from './WireEditor.tsx'
import { WireIntentPicker } from './WireIntentPicker.tsx'
import styles from './WireLayer.module.css'
import { useWireState } from './wireState.ts'

export function WireLayer() {
  const layer = useRef<SVGSVGElement>(null)
  const links = useWidgetLinkStore((state) => state.links)
  useEffect(() => followDrags(layer), [])
  return (
    <>
      <svg ref={layer} className={styles.layer} aria-hidden="true" data-wire-layer>
        {links.map((link) => (
          <Wire key={link.id} link={link} />
        ))}
      </svg>
      <NewWire />
      <Popovers />
    </>
  )
}

const PULSE = 900

const Wire = memo(function Wire({ link }: { link: WidgetLink }) {
  const { id, sourceWidgetId, targetWidgetId, type, enabled, lastError } = link
  const source = usePlace(sourceWidgetId)
  const target = usePlace(targetWidgetId)
  const isSelected = useWireState((state) => state.selected?.id === id)
  const pulse = useWireRunStatusStore((state) => state.pulses[id])
  const isRunning = useWireRunStatusStore((state) => id in state.running)
  if (!source || !target) return null
  const { line, head } = wireCurve(source, target)
  const select = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.stopPropagation()
    useWireState.setState({ selected: { id, at: toDesk(event) } })
  }
  const passes = isRunning || (pulse && Date.now() - pulse < PULSE)
  return (
    <g
      className={join(
        styles.wire,
        type !== 'context' && styles.live,
        !enabled && styles.off,
        enabled && lastError && styles.failed,
        isSelected && styles.selected,
      )}
      data-wire-id={id}
      data-ends={`${sourceWidgetId} ${targetWidgetId}`}
    >
      <path d={line} className={styles.band} onPointerDown={select} />
      <path d={line} />
      <path d={head} className={styles.head} />
      {passes && <path key={pulse} d={line} className={styles.pulse} pathLength={100} />}
    </g>
  )
})

/** While widgets are dragged only their elements move, so their wires are moved by hand as well. */
function followDrags(layer: RefObject<SVGSVGElement | null>): () => void {
  let frame = 0
  let touched = false
  const draw = () => {
    frame = 0
    const { dragOverride, groupDrag, groupStart } = useWidgetStore.getState()
    if (!dragOverride && !touched) return
    touched = !!dragOverride
    const rectOf = (id: string): Rect | undefined => {
      const place = placeOf(id)
      if (!place || !dragOverride) return place
      if (id === dragOverride.widgetId) return { ...place, x: dragOverride.x, y: dragOverride.y }
      const leader = placeOf(dragOverride.widgetId)
      const moves = (groupDrag && groupStart && id in groupStart) || place.sectionId === dragOverride.widgetId
      return moves && leader ? { ...place, x: place.x + dragOverride.x - leader.x, y: place.y + dragOverride.y - leader.y } : place
    }
    for (const wire of layer.current?.querySelectorAll<SVGGElement>('[data-ends]') ?? []) {
      const [source, target] = (wire.dataset.ends ?? '').split(' ').map(rectOf)
      if (!source || !target) continue
      const { line, head } = wireCurve(source, target)
      for (const path of wire.querySelectorAll('path')) path.setAttribute('d', path.matches(`.${styles.head}`) ? head : line)
    }
  }
  const stop = useWidgetStore.subscribe((state, before) => {
    if (state.dragOverride !== before.dragOverride) frame ||= requestAnimationFrame(draw)
  })
  return () => {
    stop()
    cancelAnimationFrame(frame)
  }
}

/** The line to the pointer. */
function NewWire() {
  const from = useWireState((state) => state.from)
  const path = useRef<SVGPathElement>(null)
  useLayoutEffect(() => {
    if (!from) return
    const show = (to: Spot) => {
      const source = allPlaces().get(from)
      if (source) path.current?.setAttribute('d', wireCurve(source, to).line)
    }
    const onMove = (event: globalThis.PointerEvent) => show(toDesk(event))
    addEventListener('pointermove', onMove)
    return () => removeEventListener('pointermove', onMove)
  }, [from])
  return (
    from && (
      <svg className={join(styles.layer, styles.above)} aria-hidden="true">
        <path ref={path} className={styles.drawn} />
      </svg>
    )
  )
}

/** They belong to a point of the desk, which this marks. */
function Popovers() {
  const drawn = useWireState((state) => state.drawn)
  const selected = useWireState((state) => state.selected)
  const link = useWidgetLinkStore((state) => state.links.find(({ id }) => id === selected?.id))
  const point = useRef<HTMLElement>(null)
  const deskId = useWidgetStore((state) => state.deskId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was open belongs to the desk that was left
  useEffect(() => () => useWireState.setState({ from: null, drawn: null, selected: null }), [deskId])
  const at = drawn?.at ?? selected?.at
  if (!at) return null
  const pick = async (type: WireType) => {
    if (!drawn || !deskId) return
    useWireState.setState({ drawn: null })
    const made = await useWidgetLinkStore.getState().create(drawn.source, drawn.target, deskId, type)
    if (made) useWireState.setState({ selected: { id: made.id, at: drawn.at } })
  }
  return (
    <>
      <i ref={point} className={styles.point} style={{ left: at.x, top: at.y }} />
      {drawn ? (
        <WireIntentPicker
          key={`${drawn.source} ${drawn.target}`}
          anchor={point}
          onPick={(type) => void pick(type).catch(tellNotSaved)}
          onDismiss={() => useWireState.setState({ drawn: null })}
        />
      ) : (
        link && <WireEditor key={link.id} anchor={point} link={link} onClose={() => useWireState.setState({ selected: null })} />
      )}
    </>
  )
}
