// Invites to fill an empty widget, where that covers none of the widget's own controls.
import { useLayoutEffect, useRef, useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import styles from './ai.module.css'
import { invitesSetup, useWidgetAiSetupStore } from './widgetAi.ts'

type Slot = 'bottom' | 'top'
const INSET = 8
const CONTROLS = 'button, input, textarea, select, a[href], canvas, [contenteditable="true"]'

interface Box {
  left: number
  top: number
  right: number
  bottom: number
}
const meet = (a: Box, b: Box) => a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom

/** The first of the two places that is free; null when neither is. */
export function chooseSlot(body: Box, chip: { width: number; height: number }, controls: readonly Box[], inset: number): Slot | null {
  const left = (body.left + body.right - chip.width) / 2
  const boxAt = (top: number): Box => ({ left, top, right: left + chip.width, bottom: top + chip.height })
  const places = { bottom: boxAt(body.bottom - inset - chip.height), top: boxAt(body.top + inset) }
  if (body.bottom - body.top < chip.height + 2 * inset) return null
  return (['bottom', 'top'] as const).find((slot) => !controls.some((control) => meet(control, places[slot]))) ?? null
}

export function SetupWithAiChip({ widget }: { widget: Widget }) {
  return invitesSetup(widget) && <Chip id={widget.id} />
}

function Chip({ id }: { id: string }) {
  const place = useRef<HTMLDivElement>(null)
  const [slot, setSlot] = useState<{ at: Slot; offset: number } | null>(null)
  useLayoutEffect(() => {
    const own = place.current
    const frame = own?.parentElement
    const body = frame?.querySelector<HTMLElement>('[data-widget-body]')
    const chip = own?.querySelector('button')
    if (!own || !frame || !body || !chip) return
    let waiting = 0
    const measure = () => {
      waiting = 0
      const box = body.getBoundingClientRect()
      const scale = box.width / body.offsetWidth || 1
      const controls = [...body.querySelectorAll(CONTROLS)].map((control) => control.getBoundingClientRect())
      const at = chooseSlot(
        box,
        chip.getBoundingClientRect(),
        controls.filter(({ width, height }) => width && height),
        INSET * scale,
      )
      setSlot(at && { at, offset: at === 'top' ? body.offsetTop + INSET : INSET })
    }
    const soon = () => {
      waiting ||= requestAnimationFrame(measure)
    }
    soon()
    const resized = new ResizeObserver(soon)
    resized.observe(body)
    const changed = new MutationObserver(soon)
    changed.observe(body, { childList: true, subtree: true })
    return () => {
      cancelAnimationFrame(waiting)
      resized.disconnect()
      changed.disconnect()
    }
  }, [])
  return (
    <div
      ref={place}
      className={styles.slot}
      style={slot ? { [slot.at]: slot.offset } : { bottom: 0, visibility: 'hidden' }}
      data-setup-chip-slot={slot?.at ?? 'none'}
    >
      <button
        type="button"
        className={`${styles.chip} widget-nodrag`}
        title="Set up this work widget with AI, based on what you’re working on"
        onClick={(event) => {
          event.stopPropagation()
          useWidgetAiSetupStore.getState().start(id)
        }}
      >
        <SymbolIcon name="auto_awesome" size={12} />
        Set up with AI
      </button>
    </div>
  )
}
