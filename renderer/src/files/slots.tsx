// The room that the docked Files panel takes beside the work. It tells the panel where it may lie.
import { useEffect, useRef } from 'react'
import { toStyleLength } from '../lib/kit/place.ts'
import { reservedFilesWidth, useFilesPanelStore } from '../lib/stores/filesPanel.ts'
import type { Slot } from '../lib/view/slot.ts'
import { useFilesPanelShown } from './panel/shown.ts'

function FilesDockSlot({ fullBleed }: { fullBleed: boolean }) {
  const own = useRef<HTMLDivElement>(null)
  const reserved = useFilesPanelStore(reservedFilesWidth)
  const isShown = useFilesPanelShown()
  useEffect(() => {
    const slot = own.current
    const content = slot?.parentElement?.nextElementSibling
    if (!slot || !content) return
    const measure = () => {
      const { left, top, bottom } = slot.getBoundingClientRect()
      const inStyle = (length: number) => Math.round(toStyleLength(length))
      useFilesPanelStore.getState().setAnchor({
        left: inStyle(left),
        top: inStyle(top),
        bottom: inStyle(bottom),
        contentRight: inStyle(content.getBoundingClientRect().right),
        overCanvas: fullBleed,
      })
    }
    measure()
    const observer = new ResizeObserver(measure)
    for (const element of [slot, content, slot.parentElement?.previousElementSibling]) if (element) observer.observe(element)
    addEventListener('resize', measure)
    return () => {
      observer.disconnect()
      removeEventListener('resize', measure)
      useFilesPanelStore.getState().setAnchor(null)
    }
  }, [fullBleed])
  return (
    <div
      ref={own}
      aria-hidden="true"
      style={{ width: isShown ? reserved : 0, height: '100%', transition: 'width var(--soft) var(--ease)' }}
    />
  )
}

export const slots: Slot[] = [{ name: 'files-panel', place: 'beside-sidebar', order: 10, component: FilesDockSlot }]
