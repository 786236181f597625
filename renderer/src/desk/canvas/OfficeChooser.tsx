// Asks which document a new widget is to show.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { isLetter, keepEarlyKey } from '../../lib/earlyKeys.ts'
import { MenuLine, MenuRow, MenuSurface, MenuTitle } from '../../lib/kit/Menu.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { tellNotSaved } from '../frame/moveWidgets.ts'
import { addWidget, uncoverNew } from './addObject.ts'
import styles from './DeskCanvas.module.css'
import { isTypedAhead } from './earlyKeys.ts'
import { chooseOfficeDocument, type OfficeChoice, useOfficeChoice } from './officeChoice.ts'
import { canvasBox } from './surface.ts'

/**
 * Offers a menu at the chosen point of the desk: a new widget of the chosen kind, or one that
 * shows a document updated lately. The shared office choice opens it, and setting that to null
 * closes it. One effect keeps the menu inside the desk, another reads the documents and listens
 * for presses outside. Clicks on rows and typed letters both end in add, which closes the menu
 * before it creates anything.
 */
const RECENT = 8
const MARGIN = 8
/** The bar of the desk. */
const HEAD = 44
/** Notices and the button of the assistant lie above the foot of the desk. */
const FOOT = 72

export function OfficeChooser() {
  const choice = useOfficeChoice((state) => state.choice)
  // The key is the point, so a choice made elsewhere mounts a fresh menu, with its own list and
  // focus.
  return choice && <Chooser key={`${choice.x} ${choice.y}`} choice={choice} />
}

function Chooser({ choice: { entry, x, y } }: { choice: OfficeChoice }) {
  const [recent, setRecent] = useState<DocumentMeta[]>([])
  const menu = useRef<HTMLDivElement>(null)
  // Lets the effect below call the add of the latest render without depending on it, as add is
  // made anew each time.
  const newest = useRef<() => void>(() => {})
  const close = () => chooseOfficeDocument(null)
  useLayoutEffect(() => {
    const own = menu.current
    if (!own) return
    // It grows when the documents arrive, and must not reach beyond the desk, nor under what lies above it.
    const place = () => {
      // Read once per placing, not subscribed to: the menu is placed anew when its point or its
      // size changes.
      const { zoom, panX, panY, dockInset } = useWidgetStore.getState()
      const room = canvasBox()
      const { width, height } = own.getBoundingClientRect()
      // The lower bound wins when there is too little room. With a desk 600 high and a menu 300
      // high, the most is 600 - 300 - 72 = 228, so a point at 500 gives 220; the top never goes
      // above 44 + 8 = 52.
      const within = (at: number, least: number, most: number) =>
        `${toStyleLength(Math.max(least + MARGIN, Math.min(at, most - MARGIN)))}px`
      own.style.left = within(x * zoom + panX, dockInset, room.width - width)
      own.style.top = within(y * zoom + panY, HEAD, room.height - height - FOOT)
    }
    place()
    const observer = new ResizeObserver(place)
    observer.observe(own)
    return () => observer.disconnect()
  }, [x, y])
  useEffect(() => {
    // Typing has already begun, so a new one is made at once, without list, listener or focus.
    if (isTypedAhead()) return newest.current()
    let gone = false
    // If the list cannot be read, the row for a new one still works. An answer that comes after
    // the menu has gone is dropped.
    api.documents.list().then(
      (all) => {
        const own = all.filter((document) => document.docType === entry.kind).sort((a, b) => b.updatedAt - a.updatedAt)
        if (!gone) setRecent(own.slice(0, RECENT))
      },
      () => {},
    )
    // Caught on the way down, so a handler below that stops the event cannot keep the menu open.
    const onPress = (event: PointerEvent) => !menu.current?.contains(event.target as Element) && chooseOfficeDocument(null)
    addEventListener('pointerdown', onPress, true)
    menu.current?.querySelector<HTMLElement>('[role=menuitem]')?.focus()
    return () => {
      gone = true
      removeEventListener('pointerdown', onPress, true)
    }
  }, [entry.kind])

  const add = (document?: DocumentMeta) => {
    close()
    // The point is the middle of the upper edge: with a width of 400, x 500 and y 200 give a
    // corner at 300, 180.
    const spot = { x: Math.round(x - entry.defaultWidth / 2), y: Math.round(y - 20) }
    if (!document) return void addWidget(entry, spot).catch(tellNotSaved)
    const taskId = useNodeStore.getState().activeTaskId
    const size = { width: entry.defaultWidth, height: entry.defaultHeight }
    const { create, setActive } = useWidgetStore.getState()
    // The document's id becomes the content. This way does not pass through addWidget, so
    // activating and uncovering follow here, once the widget has its id.
    create({ taskId, kind: entry.kind, title: document.title, content: document.id, ...spot, ...size }).then((widget) => {
      setActive(widget.id)
      uncoverNew(widget)
    }, tellNotSaved)
  }
  newest.current = add
  return (
    <MenuSurface
      ref={menu}
      aria-label={`Add ${entry.label}`}
      className={styles.chooser}
      data-floating-menu
      onKeyDown={(event) => {
        const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=menuitem]')]
        const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
        if (event.key === 'Escape') close()
        // Wraps at both ends. With three rows, down from the last is 3 % 3 = 0, and up from the
        // first is -1, which at() reads as the last.
        if (step) rows.at((rows.indexOf(document.activeElement as HTMLElement) + step) % rows.length)?.focus()
        // Whoever writes on means the new one. Its first letter waits for it with the others.
        const isWritten = isLetter(event.nativeEvent) && event.key !== ' ' && !event.ctrlKey && !event.metaKey && !event.altKey
        if (isWritten) {
          // Runs before the letter is kept, so the new widget is already under way when the letter
          // is handed over.
          add()
          keepEarlyKey(event.nativeEvent)
          event.preventDefault()
        }
        if (step || event.key === 'Escape') event.preventDefault()
        event.stopPropagation()
      }}
    >
      <MenuRow icon="add" label={`New ${entry.label.toLowerCase()}`} onClick={() => add()} />
      {recent.length > 0 && (
        <>
          <MenuLine />
          <MenuTitle>Changed last</MenuTitle>
        </>
      )}
      {recent.map((one) => (
        <MenuRow key={one.id} icon={entry.icon} label={one.title || 'Untitled'} onClick={() => add(one)} />
      ))}
    </MenuSurface>
  )
}
