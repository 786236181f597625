// The desk's widgets as tiles that fill the window. It draws only the ground: the frames are those of the canvas, put elsewhere.
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { pageZoom } from '../../../lib/kit/place.ts'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'
import { minSizeFor } from '../../../lib/widgetKinds.ts'
import { redrawCamera } from '../../canvas/camera.ts'
import { recull } from '../../canvas/mounting.ts'
import { setArrangement } from '../../frame/arrangement.ts'
import { arrangeFrames, isArranged, type Place } from '../../frame/places.ts'
import { useDeskViewModeStore } from '../../stores/viewMode.ts'
import { isShownInViews } from '../viewParts.ts'
import { followDrops } from './dropTiles.ts'
import { bottomOf, columnCount, columnWidth, GAP, MARGIN, PITCH, rowsThatFit, spanOfSize, tileRect } from './grid.ts'
import { dropTileAt, layoutWithCornerKeepOut, reconcileWorkcentre, tilesOf } from './layout.ts'
import { TileControls } from './TileControls.tsx'
import styles from './Tiles.module.css'
import { fitTileAgain, keyOnTile, pressTiles, setTilesNow, stopFling } from './tileGestures.ts'
import { arrangementFor, loadWorkcentre, noteArrangementLeft, saveWorkcentre, useWorkcentreStore } from './workcentre.ts'

const DROP = '__workcentre-drop__'

interface Room {
  width: number
  height: number
  /** What the window's own controls cover at the lower right. */
  corner: number
}

/** All in pixels of the screen, which the tiles count in whatever the zoom of the interface. */
function measureRoom(surface: HTMLElement): Room {
  const root = document.documentElement
  const stack = Number.parseFloat(root.style.getPropertyValue('--zv-corner-stack-bottom')) * pageZoom() || 0
  const below = innerHeight - surface.getBoundingClientRect().bottom
  return { width: surface.clientWidth * pageZoom(), height: surface.clientHeight * pageZoom(), corner: Math.max(0, stack - below) }
}

function leastSpan(kind: string, colW: number) {
  const { w, h } = minSizeFor(kind)
  return spanOfSize({ width: w, height: h }, colW)
}

const same = (a: Room | null, b: Room) => a?.width === b.width && a.height === b.height && a.corner === b.corner

function useRoom(ground: React.RefObject<HTMLElement | null>): Room | null {
  const [room, setRoom] = useState<Room | null>(null)
  useLayoutEffect(() => {
    const surface = ground.current?.closest<HTMLElement>('[data-canvas-surface]')
    if (!surface) return
    const measure = () => {
      const next = measureRoom(surface)
      setRoom((before) => (same(before, next) ? before : next))
    }
    measure()
    const resized = new ResizeObserver(measure)
    resized.observe(surface)
    const restyled = new MutationObserver(measure)
    restyled.observe(document.documentElement, { attributeFilter: ['style'] })
    const onDoubleClick = ({ target }: MouseEvent) => {
      const id = (target as Element).closest('[data-resize="se"]')?.closest<HTMLElement>('[data-widget-id]')?.dataset.widgetId
      if (id) fitTileAgain(id)
    }
    const stopDrops = followDrops(surface)
    const onScroll = () => recull()
    surface.addEventListener('scroll', onScroll, { passive: true })
    surface.addEventListener('wheel', stopFling, { passive: true })
    surface.addEventListener('dblclick', onDoubleClick)
    addEventListener('keydown', keyOnTile, true)
    return () => {
      resized.disconnect()
      restyled.disconnect()
      stopDrops()
      stopFling()
      surface.removeEventListener('scroll', onScroll)
      surface.removeEventListener('wheel', stopFling)
      surface.removeEventListener('dblclick', onDoubleClick)
      removeEventListener('keydown', keyOnTile, true)
      surface.scrollTop = 0
      useWorkcentreStore.setState({ drag: null, layout: null })
      setArrangement(null)
      arrangeFrames(null)
      redrawCamera()
      recull()
    }
  }, [ground])
  return room
}

/** Changes only when a widget comes or goes, not with what is written in them. */
function useTiledWidgets(hidden: readonly string[] | undefined) {
  const key = useWidgetStore(({ widgets }) => {
    const out = new Set(hidden)
    return widgets.flatMap((widget) => (isShownInViews(widget) && !out.has(widget.id) ? [`${widget.id} ${widget.kind}`] : [])).join('\n')
  })
  return useMemo(() => (key ? key.split('\n') : []).map((line) => line.split(' ') as [id: string, kind: string]), [key])
}

export function Tiles() {
  const ground = useRef<HTMLDivElement>(null)
  const room = useRoom(ground)
  const deskId = useWidgetStore((state) => state.layoutHydratedFor)
  const isWhole = useWidgetStore((state) => !state.loadingFor)
  const { loadedFor, saved, drag, drop } = useWorkcentreStore()
  const pending = useDeskViewModeStore((state) => state.pendingTileAt)
  useEffect(() => {
    if (deskId) void loadWorkcentre(deskId)
  }, [deskId])
  const isReady = !!room && !!deskId && loadedFor === deskId && isWhole

  const width = Math.max(0, (room?.width ?? 0) - 2 * MARGIN)
  const cols = columnCount(width)
  const colW = columnWidth(width, cols)
  const minRows = rowsThatFit((room?.height ?? 0) - 2 * MARGIN)
  const keepRows = Math.max(0, Math.ceil(((room?.corner ?? 0) - MARGIN) / PITCH))
  const tiled = useTiledWidgets(saved?.hidden)
  const mins = useMemo(() => Object.fromEntries(tiled.map(([id, kind]) => [id, leastSpan(kind, colW)])), [tiled, colW])
  const layout = useMemo(() => {
    if (!isReady) return null
    const widgets = tiled.map(([id]) => ({ id, span: spanOfSize(widgetById(id) ?? { width: 260, height: 200 }, colW) }))
    const known = arrangementFor(
      deskId,
      saved,
      tiled.map(([id]) => id),
    )
    return reconcileWorkcentre(known, widgets, cols, mins, pending)
  }, [isReady, deskId, saved, tiled, cols, colW, mins, pending])

  useEffect(() => {
    if (!layout || !deskId) return
    useWorkcentreStore.setState({ layout })
    // A narrower window squeezes the tiles only for as long as it is narrow: saved is what the user or a new widget changed.
    const ids = Object.keys(layout.items)
    const isSame = saved && ids.length === Object.keys(saved.items).length && ids.every((id) => id in saved.items)
    const placed = ids.filter((id) => id in pending)
    if (isSame && !placed.length) return
    if (saved && !isSame && ids.every((id) => id in saved.items)) noteArrangementLeft(deskId, saved, layout)
    saveWorkcentre(deskId, layout).catch((error: unknown) => console.warn('[workcentre] not saved', error))
    useDeskViewModeStore.getState().clearPendingTiles(placed)
  }, [layout, saved, pending, deskId])

  const base = useMemo(() => {
    const tiles = drag?.base ?? (layout ? tilesOf(layout) : [])
    return drop ? dropTileAt(tiles, { id: DROP, x: 0, y: 0, ...drop.span }, drop.cell, cols, mins) : tiles
  }, [drag?.base, layout, drop, cols, mins])
  const { shown, keep } = useMemo(() => layoutWithCornerKeepOut(base, cols, minRows, keepRows), [base, cols, minRows, keepRows])
  const floating = drag?.floating

  useLayoutEffect(() => {
    if (!layout) return
    setTilesNow({ cols, colW, mins, base: tilesOf(layout), shown })
    const places = shown.flatMap((tile): [string, Place][] => {
      if (tile.id === DROP) return []
      const { x, y, width: w, height } = floating?.id === tile.id ? floating : tileRect(tile, colW)
      return [[tile.id, { id: tile.id, x: x + MARGIN, y: y + MARGIN, width: w, height, zIndex: 1, as: 'tile', sectionId: null }]]
    })
    // Only now: without places the frames would leave the document, and what is in them would begin anew.
    const isFirst = !isArranged()
    if (isFirst) setArrangement({ press: pressTiles, Controls: TileControls })
    arrangeFrames(new Map(places))
    if (isFirst) redrawCamera()
    recull()
  }, [layout, shown, floating, cols, colW, mins])

  const outlined = shown.find(({ id }) => id === (floating ? floating.id : DROP))
  const outline = outlined && tileRect(outlined, colW)
  const rows = Math.max(bottomOf(shown), keep ? keep.y + keep.h : 0, minRows, 1)
  const height = rows * PITCH - GAP + 2 * MARGIN
  return (
    <div ref={ground} className={styles.ground} style={{ width: width + 2 * MARGIN, height }} data-desk-view="workcentre">
      {outline && (
        <i
          className={styles.outline}
          style={{ left: outline.x + MARGIN, top: outline.y + MARGIN, width: outline.width, height: outline.height }}
        />
      )}
      {!isReady && (
        <p className={styles.words} role="status">
          Laying out the Workcentre…
        </p>
      )}
      {isReady && !shown.length && (
        <p className={styles.words}>Nothing on this desk yet. Add work widgets, files or tools — or drag them in — and they tile here.</p>
      )}
    </div>
  )
}
