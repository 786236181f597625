// A section: a coloured ground with a name, under the widgets that belong to it. It is moved by its name alone.
import { type CSSProperties, type MouseEvent, memo, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import {
  childrenOf,
  normaliseSectionLayout,
  SECTION_INSET,
  SECTION_LAYOUTS,
  SECTION_PALETTE,
  sectionCells,
} from '../../lib/deskGeometry/sections.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { openShareDialog } from '../../lib/services/shareDialog.ts'
import { useOfWidgets, useWidget, useWidgetStore } from '../../lib/stores/widgets.ts'
import { changeWidget, renameWidget, togglePin } from '../menus/objectActions.ts'
import { openWidgetMenu } from '../menus/openMenu.ts'
import { openMakeDesk } from '../panels/deskMenu/makeDesk.ts'
import { startConnecting } from '../panels/wires/connect.ts'
import { openWireBelow } from '../panels/wires/wireState.ts'
import { NameField } from './FrameControls.tsx'
import { addFrameElement, placeFrame, restingStyle } from './frameElements.ts'
import { markFrame, setHoveredFrame, setRenaming, useIsAwake, useIsRenaming } from './frameState.ts'
import { glowWhileFresh } from './freshGlow.ts'
import { hasJustDraggedSection, tellNotSaved } from './moveWidgets.ts'
import { type Place, usePlace } from './places.ts'
import { SectionChildCard } from './SectionChildCard.tsx'
import styles from './SectionWidget.module.css'
import { confirmRemoveSection } from './sectionActions.ts'

export const SectionWidget = memo(function SectionWidget({ id }: { id: string }) {
  const section = useWidget(id)
  const place = usePlace(id)
  return section && place && <SectionAt section={section} place={place} />
})

export function SectionAt({ section, place }: { section: Widget; place: Pick<Place, 'x' | 'y' | 'width' | 'height'> }) {
  const { id, createdAt } = section
  const element = useRef<HTMLDivElement>(null)
  const [first] = useState(() => restingStyle(place))
  const children = useOfWidgets((widgets) => childrenOf(id, widgets))
  const isTarget = useWidgetStore((state) => state.hoveredSectionId === id)
  const layout = normaliseSectionLayout(section.layout)
  const colour = section.color ?? SECTION_PALETTE[0]
  const { x, y, width, height } = place

  useLayoutEffect(() => (element.current ? addFrameElement(id, element.current) : undefined), [id])
  useEffect(() => (element.current ? glowWhileFresh(element.current, createdAt, 'section') : undefined), [createdAt])
  const isPlaced = useRef(false)
  useLayoutEffect(() => {
    if (isPlaced.current) placeFrame(id, { x, y, width, height })
    else markFrame(id)
    isPlaced.current = true
  }, [id, x, y, width, height])

  const count = useRef(children.length)
  useEffect(() => {
    const own = element.current
    const grew = children.length > count.current
    count.current = children.length
    if (!grew || !own) return
    own.classList.add('section-receive-pulse')
    const timer = setTimeout(() => own.classList.remove('section-receive-pulse'), 460)
    return () => clearTimeout(timer)
  }, [children.length])

  const onClick = (event: MouseEvent) => {
    if (hasJustDraggedSection()) return
    const { setActive, focusOn } = useWidgetStore.getState()
    if (section.pinned) setActive(id)
    else if (event.target !== event.currentTarget || !openWireBelow(event)) focusOn(id)
  }
  const cells = layout === 'icons' || layout === 'list' ? sectionCells(children, layout) : []
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches a section by the jump list
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      ref={element}
      className={join(styles.section, isTarget && styles.target)}
      style={{ ...first, '--section': colour } as CSSProperties}
      data-widget-id={id}
      data-widget-kind="section"
      onPointerOver={({ buttons }) => void (!buttons && setHoveredFrame(id))}
      onPointerLeave={({ buttons }) => void (!buttons && setHoveredFrame(null))}
      onClick={onClick}
    >
      <SectionChip section={section} colour={colour} count={children.length} />
      <div className={styles.content} style={{ inset: SECTION_INSET }}>
        {children.map((child, index) => {
          const cell = cells[index]
          return cell && <SectionChildCard key={child.id} child={child} cell={cell} layout={layout} />
        })}
        {isTarget && !children.length && <span className={styles.hint}>Drop to add to section</span>}
      </div>
    </div>
  )
}

function SectionChip({ section, colour, count }: { section: Widget; colour: string; count: number }) {
  const { id, pinned } = section
  const awake = useIsAwake(id)
  const renaming = useIsRenaming(id)
  const { update, setActive } = useWidgetStore.getState()
  const title = section.title || 'Section'
  const layout = normaliseSectionLayout(section.layout)

  const rename = (name: string) => renameWidget(id, name || 'Section').catch(tellNotSaved)
  const arrange = (next: string) => changeWidget(id, { layout: next }, 'Change section layout').catch(tellNotSaved)
  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
    openWidgetMenu(section, event, {
      onRename: () => setRenaming(id),
      onMakeTask: () => openMakeDesk(section, title),
      onShare: () => openShareDialog({ kind: 'widget', id, title }),
    })
  }
  // Without a journey to the section, which would take the name away from under a double click.
  const onClick = (event: MouseEvent) => {
    event.stopPropagation()
    setActive(id)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: everything here is also in the menu of the section
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className={join(styles.chip, 'section-handle', 'tinted')}
      style={{ '--tint': colour } as CSSProperties}
      onClick={onClick}
      onContextMenu={onContextMenu}
    >
      {renaming ? (
        <span data-no-drag className={styles.name}>
          <NameField start={section.title} keepsFirst placeholder="Section" onSave={rename} onDone={() => setRenaming(null)} />
        </span>
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: the menu renames as well
        <span className={styles.title} data-tip="Double-click to rename" onDoubleClick={() => setRenaming(id)}>
          {title}
        </span>
      )}
      <span className={styles.count} data-tip="Children in this section">
        {count}
      </span>
      {awake && (
        // biome-ignore lint/a11y/noStaticElementInteractions: a press on a button must not open the section
        // biome-ignore lint/a11y/useKeyWithClickEvents: as above
        <span className={styles.tools} data-no-drag onClick={(event) => event.stopPropagation()}>
          {SECTION_LAYOUTS.map((one) => (
            <IconButton
              key={one.id}
              small
              iconSize={14}
              icon={one.icon}
              on={layout === one.id}
              label={`Layout: ${one.label}`}
              onClick={() => void arrange(one.id)}
            />
          ))}
          {SECTION_PALETTE.map((one) => (
            <button
              key={one}
              type="button"
              className={styles.swatch}
              style={{ background: one }}
              aria-label={`Color ${one}`}
              aria-pressed={colour === one}
              data-tip={`Color ${one}`}
              onClick={() => void update(id, { color: one }).catch(tellNotSaved)}
            />
          ))}
          {!pinned && (
            <IconButton
              small
              iconSize={14}
              icon="hub"
              label="Link from this section"
              data-tip="Click, then click another work widget to connect them"
              onClick={() => startConnecting(id)}
            />
          )}
          <IconButton
            small
            iconSize={14}
            icon="push_pin"
            filled={pinned}
            label={pinned ? 'Unpin' : 'Pin'}
            data-tip={pinned ? 'Unpin from screen' : 'Pin to screen'}
            onClick={() => void togglePin(id).catch(tellNotSaved)}
          />
          <IconButton
            small
            iconSize={14}
            icon="close"
            label="Remove"
            data-tip="Remove section"
            onClick={() => void confirmRemoveSection(id)}
          />
        </span>
      )}
    </div>
  )
}
