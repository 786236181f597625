// The open page between its rulers, its neighbours beside it, and everything that the pointer and the keys do on it.
import { type MouseEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { editedMaster, shownOf } from '../../../../shared/design/changes.ts'
import { layoutLines } from '../../../../shared/design/grid.ts'
import { positionAtPoint } from '../../../../shared/design/story/geometry.ts'
import { clampPlace } from '../../../../shared/design/story/places.ts'
import { storyIdOf } from '../../../../shared/design/threads.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import { boxOf } from '../../../../shared/slides/arrange.ts'
import type { Slide, SlideElement } from '../../../../shared/slides/types.ts'
import { buildContextRow, type EditorCommand } from '../../editorKit/index.ts'
import {
  acceptDrag,
  canvasChanges,
  HostNoun,
  openElementMenu,
  type Point,
  pagePoint,
  SlideCanvas,
  takeDrop,
  useGrowingText,
  useStageClipboard,
  useStageKeys,
} from '../../elements/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { textMeasure } from '../measure.ts'
import { LayoutOverlay } from '../page/LayoutOverlay.tsx'
import { masterElements, PageView } from '../page/PageView.tsx'
import { DesignRulers } from '../page/Rulers.tsx'
import { StoryCanvas } from '../story/StoryCanvas.tsx'
import { copyFromDesign, designTarget, pasteEvent } from './clipboard.ts'
import styles from './editor.module.css'
import { findMarks } from './find.ts'
import { placeDesignElement, toolSize, wayInSight } from './place.ts'
import { lockedOf, openElements, visibleOf } from './reach.ts'
import { storyAtHand, useDesign, useDesignSession } from './session.ts'

const MARGIN = 40
const GAP = 56
/** What an open panel takes at the left, where there is room beside it. */
const PANEL = 316
const LEAST_BESIDE_PANEL = 420

/** Pixels of the screen for one of the page, so that all of it can be seen. */
function useFit(room: React.RefObject<HTMLElement | null>, { width, height }: { width: number; height: number }, hasPanel: boolean) {
  const [fit, setFit] = useState(0)
  const [isBeside, setBeside] = useState(false)
  useLayoutEffect(() => {
    const own = room.current
    if (!own) return
    const measure = () => {
      const makesRoom = hasPanel && own.clientWidth - PANEL > LEAST_BESIDE_PANEL
      setBeside(makesRoom)
      const free = { w: own.clientWidth - 2 * MARGIN - (makesRoom ? PANEL : 0), h: own.clientHeight - 2 * MARGIN }
      setFit(Math.max(0.02, Math.floor(Math.min(free.w / width, free.h / height) * 1000) / 1000))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(own)
    return () => observer.disconnect()
  }, [room, width, height, hasPanel])
  return { fit, isBeside }
}

interface StageProps {
  commands: ReadonlyMap<string, EditorCommand>
  documentId: string
}

export function Stage({ commands, documentId }: StageProps) {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const selected = useDesign((state) => state.selected)
  const tool = useDesign((state) => state.tool)
  const search = useDesign((state) => state.search)
  const zoom = useDesign((state) => state.zoom)
  const showsGuides = useDesign((state) => state.showsGuides)
  const atHand = useDesign(storyAtHand)
  const room = useRef<HTMLDivElement>(null)
  const { width: w, height: h, activePage, pages, masters, layers, pageNumberStart } = design
  const master = editedMaster(design)
  const shown = shownOf(design)
  const hasPanel = useDesign((state) => state.panels.length > 0)
  const { fit, isBeside } = useFit(room, design, hasPanel)
  const scale = zoom ?? fit
  const width = w * scale

  // biome-ignore lint/correctness/useExhaustiveDependencies: only the layers of the design matter here
  const slide = useMemo<Slide>(
    () => ({ id: shown.id, schemaVersion: 2, elements: visibleOf(design, shown.elements), background: shown.background }),
    [shown, layers],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: nothing else of the design is below the page
  const underlay = useMemo(
    () => (master ? [] : masterElements(design, activePage)),
    [master, masters, layers, shown.id, activePage, pages.length, pageNumberStart],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the layers of the design matter here
  const locked = useMemo(() => lockedOf(design, shown.elements), [shown.elements, layers])
  const snap = useMemo(() => layoutLines(design), [design])
  const placing = useMemo(() => (tool === 'select' ? null : { kind: tool, ...toolSize(tool, w) }), [tool, w])

  useEffect(() => {
    session.stage.current = room.current
    const own = room.current
    // The browser would zoom the whole window.
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return
      event.preventDefault()
      event.stopPropagation()
      const page = own?.querySelector('[data-slide-canvas]')?.getBoundingClientRect()
      if (page) lookedAt.current = { x: (event.clientX - page.left) / page.width, y: (event.clientY - page.top) / page.height }
      session.zoomBy(Math.exp(-event.deltaY / 300), currentScale.current)
    }
    own?.addEventListener('wheel', onWheel, { passive: false })
    return () => own?.removeEventListener('wheel', onWheel)
  }, [session])
  useStageClipboard(session, room, {
    copy: (data) => copyFromDesign(session, data),
    paste: (data) => pasteEvent(session, data),
  })
  const currentScale = useRef(scale)
  currentScale.current = scale
  // What somebody looks at stays in sight: the point under the wheel, else what is selected.
  const lookedAt = useRef<{ x: number; y: number } | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each change of the scale
  useLayoutEffect(() => {
    const own = room.current
    const sheet = own?.querySelector<HTMLElement>('[data-slide-canvas]')
    if (!own || !sheet || zoom === null) return
    const target = own.querySelector('[data-selected]')?.getBoundingClientRect()
    const [frame, page] = [own.getBoundingClientRect(), sheet.getBoundingClientRect()]
    const at = lookedAt.current
    const left = at ? page.left + at.x * page.width : target ? target.left + target.width / 2 : page.left + page.width / 2
    const top = at ? page.top + at.y * page.height : target ? target.top + target.height / 2 : page.top + page.height / 2
    own.scrollBy(left - frame.left - frame.width / 2, top - frame.top - frame.height / 2)
    lookedAt.current = null
  }, [scale, zoom !== null])

  const editStory = (element: SlideElement, at: Point, typed?: string): boolean => {
    const storyId = storyIdOf(element as DesignElement)
    if (!storyId) return false
    const point = { pageIndex: session.design.activePage, ...at }
    const place = positionAtPoint(session.design, storyId, session.paragraphsOf(storyId), point, textMeasure())
    session.editStory(storyId, place ?? clampPlace(session.storyOf(storyId), { block: 0, offset: 0 }), typed)
    return true
  }

  const { onKeyDown, editing, opening, setEditing } = useStageKeys({
    host: session,
    commands,
    command: (name) => commands.get(`ds-${name}`),
    hasTool: () => session.state.tool !== 'select' || session.state.linking !== null,
    arm: (next) => session.store.setState({ tool: next, ...(next === 'select' && { keepsTool: false, linking: null, notice: null }) }),
    turnPage: (by) => session.goTo(session.design.activePage + by),
    reachable: () => openElements(session),
    answerMore({ key, ctrlKey, metaKey }) {
      const isFit = (ctrlKey || metaKey) && key === '0'
      if (isFit) session.store.setState({ zoom: null })
      const isDone = key === 'Escape' && !session.selected.size && session.design.editingMasterId !== null
      if (isDone) session.editMaster(null)
      return isFit || isDone
    },
    // As in every text that letters are typed on, they follow the words that are there.
    openWords: (element, typed) =>
      editStory(element, typed === undefined ? { x: 0, y: 0 } : { x: element.x + element.w, y: element.y + element.h }, typed),
  })
  useGrowingText(session, room, {
    slide,
    editing,
    isOwn: (element) => !storyIdOf(element as DesignElement),
    full: 'This frame is full. Make it wider, or link it to another text frame for the rest.',
  })

  const openCanvasMenu = (event: MouseEvent) =>
    openElementMenu(event, session, (id) => {
      const rows = (...ids: string[]) => ids.flatMap((one) => commands.get(`ds-${one}`) ?? []).map((command) => buildContextRow(command))
      if (!id) return [rows('paste', 'insert-snippet', 'select-all')]
      const several = session.selected.size > 1 ? ['group'] : []
      const grouped = session.chosen.some(({ groupId }) => groupId) ? ['ungroup'] : []
      const inStory = session.chosen.some((element) => storyIdOf(element as DesignElement)) ? ['unlink-frame', 'story-text'] : []
      const frames = session.chosen.filter(({ type }) => type === 'text').length > 1 ? ['link-frames'] : []
      return [
        rows('cut', 'copy', 'paste', 'duplicate'),
        rows('front', 'back', ...several, ...grouped),
        rows(...frames, ...inStory),
        rows('save-snippet'),
        rows('forward', 'backward'),
        rows('delete'),
      ]
    })

  const changeGuides = (axis: 'v' | 'h', change: (places: number[]) => number[]) =>
    session.changeDesign((one) => {
      const guides = one.guides ?? { v: [], h: [] }
      return { ...one, guides: { ...guides, [axis]: change(guides[axis]) } }
    })
  const changes = canvasChanges(session)
  const inSight = (ids: readonly string[], dx: number): number => {
    const boxes = shown.elements.filter(({ id }) => ids.includes(id)).map(boxOf)
    const way = master ? dx : wayInSight(boxes, dx, { width: w, hasBefore: !!pages[activePage - 1], hasAfter: !!pages[activePage + 1] })
    if (way !== dx) session.tell('Objects stay on their page. Cut it here and paste it on the other one.', 8000)
    return way
  }
  const isEditable = !session.readOnly
  const marks = { margins: showsGuides, columns: showsGuides, guides: showsGuides, wrap: showsGuides, baseline: showsGuides }
  const neighbour = (index: number, side: 'left' | 'right') =>
    pages[index] && (
      <button
        key={pages[index].id}
        type="button"
        tabIndex={-1}
        className={styles.neighbour}
        aria-label={`Go to page ${index + 1}`}
        style={{ [side === 'left' ? 'right' : 'left']: width + (isSpread(index) ? 1 : GAP), width, height: h * scale }}
        // The pages move along: the second press of two already meets the one behind.
        onClick={({ detail }) => detail < 2 && session.goTo(index)}
      >
        <PageView design={design} index={index} width={width} />
      </button>
    )
  /** The second page of a bound document lies beside the third. */
  const isSpread = (index: number) => design.facing === true && Math.ceil(index / 2) === Math.ceil(activePage / 2)
  return (
    <div className={styles.studio}>
      {master && (
        <div className={styles.banner} role="status">
          <p>Editing {master.name} — changes here appear on every page that uses it.</p>
          <Button small onClick={() => session.editMaster(null)}>
            Done
          </Button>
        </div>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it takes the keys of the page, as a canvas does */}
      <div
        ref={room}
        className={styles.stage}
        data-scrolls={zoom !== null || undefined}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys of the page, as a canvas does
        tabIndex={0}
        data-testid="design-stage"
        onKeyDown={onKeyDown}
        onContextMenu={openCanvasMenu}
        onPointerDown={(event) => (event.target as Element).matches('[data-ground]') && session.select([])}
        onDragOver={(event) => acceptDrag(session, event)}
        onDrop={(event) => takeDrop(session, event, pagePoint(room, event, session.size), documentId, (at) => designTarget(session, at))}
      >
        <div className={styles.ground} data-ground style={isBeside ? { paddingLeft: MARGIN + PANEL } : undefined}>
          {fit > 0 && (
            <div className={styles.sheet} style={{ width, height: h * scale }}>
              {!master && zoom === null && neighbour(activePage - 1, 'left')}
              {!master && zoom === null && neighbour(activePage + 1, 'right')}
              <HostNoun value="this page">
                <SlideCanvas
                  key={shown.id}
                  slide={slide}
                  theme={session.theme}
                  width={width}
                  logicalW={w}
                  logicalH={h}
                  outside={Math.round(Math.min(w, h) / 2)}
                  selectedIds={selected}
                  lockedIds={locked}
                  underlay={underlay}
                  extraSnap={snap}
                  editing={editing}
                  opening={opening}
                  onEditing={setEditing}
                  readOnly={session.readOnly}
                  placing={placing}
                  onPlace={(kind, box, ends) => {
                    placeDesignElement(session, kind, box, ends)
                    session.focus()
                    // Whoever draws a text frame goes on typing.
                    const only = session.single
                    if (kind === 'text' && only && !editStory(only, { x: 0, y: 0 })) setEditing(only.id)
                  }}
                  {...changes}
                  onMoveMany={(ids, dx, dy) => changes.onMoveMany(ids, inSight(ids, dx), dy)}
                  onUpdateElement={(id, to) => {
                    const own = shown.elements.find((element) => element.id === id)
                    const isMoved = own && to.w === undefined && to.h === undefined
                    changes.onUpdateElement(id, isMoved ? { ...to, x: own.x + inSight([id], (to.x ?? own.x) - own.x) } : to)
                  }}
                  onEditRequest={editStory}
                  marksFor={(element) => findMarks(session, search, element)}
                  embedsInteractive
                  overlay={
                    <>
                      <LayoutOverlay
                        design={design}
                        elements={slide.elements}
                        scale={scale}
                        show={marks}
                        storyId={atHand}
                        {...(isEditable && {
                          onRemoveGuide: (axis, position) => changeGuides(axis, (places) => places.filter((at) => at !== position)),
                          onContinue: (linking) => {
                            session.store.setState({ linking, story: null })
                            session.tell(
                              'Press the text frame in which the story goes on, on any page, or draw a new one with the text tool.',
                              60_000,
                            )
                          },
                        })}
                      />
                      <StoryCanvas scale={scale} follows={zoom !== null} />
                    </>
                  }
                />
              </HostNoun>
              <DesignRulers
                width={w}
                height={h}
                scale={scale}
                before={!master && zoom === null && pages[activePage - 1] && isSpread(activePage - 1) ? width + 1 : 0}
                {...(isEditable && {
                  onAddGuide: (axis, at) => changeGuides(axis, (places) => [...places.filter((one) => one !== at), at]),
                })}
              />
            </div>
          )}
        </div>
      </div>
    </div>
  )
}
