// One work widget fills the window, or up to four stand side by side; the dock at the foot leads from one to the next.
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import type { PaneSource } from '../../../../../shared/records/focus.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { sortWidgetsInReadingOrder } from '../../../lib/deskGeometry/readingOrder.ts'
import { focusWithoutScroll } from '../../../lib/primaryInput.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { warmBodies } from '../../../lib/widgetBodies.ts'
import { setShownApart } from '../../stores/shownApart.ts'
import { isShownInViews } from '../viewParts.ts'
import { FocusDock } from './FocusDock.tsx'
import styles from './FocusView.module.css'
import {
  activatePane,
  activeSource,
  addPane,
  closeFocus,
  closePane,
  openCluster,
  openFocus,
  openInPane,
  showFirst,
  showSource,
  showWidget,
  stepTile,
  useFocusStore,
} from './focusStore.ts'
import { PaneDragGhost, PaneDragProvider } from './paneDrag.tsx'
import { SplitGrid } from './SplitGrid.tsx'
import { useSplitDropTarget } from './useSplitDropTarget.ts'
import { wheelSteps } from './wheelSteps.ts'

/** As they are read on the desk; those pinned to the screen come last. */
function inOrder(all: readonly Widget[]): Widget[] {
  const shown = all.filter(isShownInViews)
  const flowing = sortWidgetsInReadingOrder(all).filter(isShownInViews)
  return [...flowing, ...shown.filter((widget) => !flowing.includes(widget))]
}

/** Whoever opens a widget, such as the search or the assistant, means it to be seen here. */
function followOthers() {
  return useWidgetStore.subscribe((state, before) => {
    const { focusedWidgetId: focused, activeWidgetId: active, widgets, setFocused } = state
    const isHere = (id: string | null): id is string => widgets.some((widget) => widget.id === id && isShownInViews(widget))
    if (isHere(focused)) {
      setFocused(null)
      showWidget(focused)
    } else if (active !== before.activeWidgetId && isHere(active)) showWidget(active)
  })
}

const ENTRIES = ['[data-primary-input]', 'textarea, [contenteditable="true"], input', 'button:not(:disabled), a[href], [tabindex="0"]'].map(
  (entry) => `:is(${entry})`,
)

/** Into the active pane: to what is written in, or to the first thing in it that can be used. */
function enterPane(view: HTMLElement | null, paneId: string) {
  const body = view?.querySelector(`[data-focus-pane="${CSS.escape(paneId)}"] [data-pane-body]`)
  // A text that is being read has its field only once it is opened.
  const text = body?.querySelector<HTMLElement>('[data-opens-text]')
  if (text) return text.click()
  for (const entry of ENTRIES) {
    const field = body?.querySelector<HTMLElement>(entry)
    if (field) return focusWithoutScroll(field)
  }
}

/** What was pressed may go away by it, as a tile that joins a group. The keyboard goes on from the tile that is open then. */
const keepingKeys =
  <A extends unknown[]>(run: (...args: A) => void) =>
  (...args: A) => {
    run(...args)
    requestAnimationFrame(() => {
      if (document.activeElement === document.body) document.querySelector<HTMLElement>(OPEN_TILE)?.focus()
    })
  }
const OPEN_TILE = '[data-focus-tile][aria-current]'
const addBeside = keepingKeys((source: PaneSource) => addPane(source))
const closeWithKeys = keepingKeys(closePane)

export function FocusView({ taskId, widgets: all }: { taskId: string; widgets: readonly Widget[] }) {
  const widgets = useMemo(() => inOrder(all), [all])
  const latest = useRef(widgets)
  latest.current = widgets
  const isReady = useFocusStore((state) => state.deskId === taskId)
  const layout = useFocusStore((state) => state.layout)
  useEffect(() => {
    warmBodies(latest.current.map(({ kind }) => kind))
    void openFocus(taskId, latest.current)
    return closeFocus
  }, [taskId])
  useEffect(() => (isReady ? followOthers() : undefined), [isReady])

  const [only] = layout.panes
  const alone = layout.panes.length === 1 && only?.source.type === 'widget' ? only.source.widgetId : null
  const at = widgets.findIndex(({ id }) => id === alone)
  const lastAt = useRef(0)
  if (at >= 0) lastAt.current = at
  const isGone = isReady && alone !== null && at < 0
  useEffect(() => {
    if (!isGone) return
    const neighbour = latest.current[lastAt.current] ?? latest.current.at(-1)
    if (neighbour) showWidget(neighbour.id)
    else showFirst([])
  }, [isGone])

  // They leave their places on the desk below, so that there is never a second copy of what is typed.
  const shown = layout.panes.flatMap(({ source }) => (source.type === 'widget' ? source.widgetId : [])).join(' ')
  useLayoutEffect(() => setShownApart(isReady && shown ? shown.split(' ') : []), [isReady, shown])
  useLayoutEffect(() => () => setShownApart([]), [])

  const view = useRef<HTMLElement>(null)
  useEffect(() => {
    const own = view.current
    if (!own) return
    const onWheel = wheelSteps(own, (by) => stepTile(by, latest.current))
    own.addEventListener('wheel', onWheel, { passive: true })
    return () => own.removeEventListener('wheel', onWheel)
  }, [])
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, target, defaultPrevented } = event
    if (defaultPrevented || !(target instanceof HTMLElement) || !view.current?.contains(target)) return
    const tile = view.current.querySelector<HTMLElement>(OPEN_TILE)
    if (key === 'Escape' && target.closest('[data-focus-pane]')) tile?.focus()
    else if (key === 'Enter' && !event.shiftKey && target === tile) enterPane(view.current, layout.activePaneId)
    else return
    event.preventDefault()
  }
  return (
    <section
      ref={view}
      onKeyDown={onKeyDown}
      className={styles.view}
      data-desk-view-host
      data-desk-view="focus"
      data-desk-id={taskId}
      aria-label="Focus view"
    >
      {isReady && (
        <PaneDragProvider>
          <Panes widgets={widgets} />
          <Dock widgets={widgets} />
          <PaneDragGhost />
        </PaneDragProvider>
      )}
    </section>
  )
}

function Panes({ widgets }: { widgets: readonly Widget[] }) {
  const grid = useRef<HTMLDivElement>(null)
  const layout = useFocusStore((state) => state.layout)
  const { insideBody, hoveredCell, preview } = useSplitDropTarget(grid, layout, addPane)
  return (
    <SplitGrid
      ref={grid}
      state={layout}
      widgets={widgets}
      preview={insideBody ? preview : null}
      hoveredCell={hoveredCell}
      onActivatePane={activatePane}
      onClosePane={closeWithKeys}
      onOpenWidget={openInPane}
    />
  )
}

function Dock({ widgets }: { widgets: readonly Widget[] }) {
  const { groups, groupId, layout } = useFocusStore()
  const source = activeSource(layout)
  return (
    <FocusDock
      widgets={widgets}
      activeWidgetId={source?.type === 'widget' ? source.widgetId : null}
      onPick={showWidget}
      activeChromeTab={source?.type === 'chrome' ? source.tab : null}
      onPickChrome={(tab) => showSource({ type: 'chrome', tab })}
      groups={groups}
      activeGroupId={groupId}
      onOpenCluster={openCluster}
      onAddBeside={addBeside}
    />
  )
}
