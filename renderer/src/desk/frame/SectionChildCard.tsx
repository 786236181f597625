// A widget as its section shows it small: a tile with an icon, or a row.
import { type MouseEvent, type PointerEvent, useRef } from 'react'
import { isPlaceholderText } from '../../../../shared/contentText/plainText.ts'
import { widgetToText } from '../../../../shared/contentText/widgetText.ts'
import type { Rect } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { SECTION_INSET, type SectionLayout } from '../../lib/deskGeometry/sections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { playDismissCue } from '../../lib/sound/sounds.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { findWidgetKind, givenTitle, widgetName } from '../../lib/widgetKinds.ts'
import { followPointer } from '../canvas/followPointer.ts'
import { toDesk } from '../canvas/surface.ts'
import { guardArrangeDrag } from '../menus/arrangeGate.ts'
import { frameElement } from './frameElements.ts'
import { ejectFromSection } from './frameMenu.ts'
import { tellNotSaved } from './moveWidgets.ts'
import styles from './SectionChildCard.module.css'

const THRESHOLD = 6
const NEAR = 0.8

type Release = (releaseX: number, releaseY: number, pressX: number, pressY: number) => void

/** Drags the element itself; the click that ends a drag is to be ignored once. */
export function useCardDrag(onRelease: Release) {
  const dragged = useRef(false)
  const onPointerDown = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0 || guardArrangeDrag(press.nativeEvent, 'move')) return
    const card = press.currentTarget
    const [pressX, pressY] = [press.clientX, press.clientY]
    dragged.current = false
    const { zoom } = useWidgetStore.getState()
    const rest = () => {
      card.style.translate = ''
      delete card.dataset.lifted
    }
    followPointer(press.nativeEvent, null, {
      move({ clientX, clientY }) {
        const [dx, dy] = [clientX - pressX, clientY - pressY]
        if (!dragged.current && Math.hypot(dx, dy) < THRESHOLD) return
        dragged.current = true
        card.dataset.lifted = ''
        card.style.translate = `${dx / zoom}px ${dy / zoom}px`
      },
      end({ clientX, clientY }) {
        rest()
        if (dragged.current) onRelease(clientX, clientY, pressX, pressY)
      },
      cancel: rest,
    })
  }
  const swallowClick = () => {
    const was = dragged.current
    dragged.current = false
    return was
  }
  return { onPointerDown, swallowClick }
}

/** Dropped outside its section a card becomes a widget there; inside it goes back to its cell. */
export async function ejectByCardDrag(child: Widget, cell: Rect, releaseX: number, releaseY: number, pressX: number, pressY: number) {
  const section = widgetById(child.parentSectionId ?? '')
  const box = section && frameElement(section.id)?.getBoundingClientRect()
  if (!section || !box) return
  if (releaseX >= box.left && releaseX <= box.right && releaseY >= box.top && releaseY <= box.bottom) return
  const { zoom, update, bumpLayoutVersion } = useWidgetStore.getState()
  // A pinned section stands on the screen, any other on the desk.
  const corner = section.pinned ? toDesk({ clientX: box.left, clientY: box.top }) : section
  const scale = section.pinned ? 1 / zoom : 1
  const x = Math.round(corner.x + (SECTION_INSET + cell.x) * scale + (releaseX - pressX) / zoom)
  const y = Math.round(corner.y + (SECTION_INSET + cell.y) * scale + (releaseY - pressY) / zoom)
  playDismissCue()
  await update(child.id, { parentSectionId: null, x, y })
  bumpLayoutVersion()
}

function firstWords(widget: Widget): string {
  const { text } = widgetToText(widget)
  return isPlaceholderText(text) ? '' : (text.trim().split('\n', 1)[0]?.slice(0, 80) ?? '')
}

export function SectionChildCard({ child, cell, layout }: { child: Widget; cell: Rect; layout: SectionLayout }) {
  const { onPointerDown, swallowClick } = useCardDrag((...release) => void ejectByCardDrag(child, cell, ...release).catch(tellNotSaved))
  const kind = findWidgetKind(child.kind)
  const isRow = layout === 'list'
  const title = givenTitle(child.title) || (isRow && firstWords(child)) || widgetName(child)
  const open = (event: MouseEvent) => {
    event.stopPropagation()
    if (swallowClick()) return
    const { zoom, zoomToWidget, setFocused } = useWidgetStore.getState()
    if ((event.metaKey || event.ctrlKey) && zoom < NEAR) zoomToWidget(child.id)
    else setFocused(child.id)
  }
  return (
    <div
      className={isRow ? styles.row : styles.tile}
      style={{ left: cell.x, top: cell.y, width: cell.width, height: cell.height }}
      data-widget-id={child.id}
      data-widget-kind={child.kind}
      data-no-drag
      data-tip="Drag out of the section to move it back to the desk"
      onPointerDown={onPointerDown}
    >
      <button type="button" className={styles.open} onClick={open}>
        <span className={styles.mark}>
          <SymbolIcon name={kind?.icon ?? 'apps'} size={isRow ? 16 : 22} style={toneStyle(kind?.tone)} />
        </span>
        <span className={styles.title}>{title}</span>
      </button>
      <IconButton
        small
        iconSize={isRow ? 14 : 12}
        icon="layers_clear"
        label="Remove from section"
        className={styles.out}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={(event) => {
          event.stopPropagation()
          void ejectFromSection(child.id).catch(tellNotSaved)
        }}
      />
    </div>
  )
}
