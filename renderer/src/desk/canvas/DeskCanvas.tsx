// The desk as an endless sheet of widgets. It holds the layers and hands events on; what happens then stands in the files beside it.
// Other packages fill their own entry files, which are mounted here: intake/, arrange/, menus/, menus/chrome/, panels/, panels/wires/.
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { warmBodies } from '../../lib/widgetBodies.ts'
import { type Presentation, PresentationContext } from '../../lib/widgetFrame/surroundings.ts'
import { PinnedLayer } from '../frame/PinnedLayer.tsx'
import { isArranged } from '../frame/places.ts'
import { DeskChrome } from '../menus/chrome/DeskChrome.tsx'
import { openAddMenuAt, openCanvasMenu } from '../menus/openMenu.ts'
import { WireLayer } from '../panels/wires/WireLayer.tsx'
import { Tiles } from '../views/workcentre/Tiles.tsx'
import { startCamera } from './camera.ts'
import styles from './DeskCanvas.module.css'
import { EdgeGlow } from './EdgeGlow.tsx'
import { EmptyDesk } from './EmptyDesk.tsx'
import { useEdgePan } from './edgePan.ts'
import { BlankSheets, Frames } from './Frames.tsx'
import { IntakeLayer } from './intake/IntakeLayer.tsx'
import { handleCanvasDragOver, handleCanvasDrop, letGoOfText } from './intake/intake.ts'
import { listenToKeys } from './keys.ts'
import { followView, keepMounted, mountAfresh, recull, unmountAll } from './mounting.ts'
import { useCanvasNavPrefs } from './navPrefs.ts'
import { OfficeChooser } from './OfficeChooser.tsx'
import { stopGlide } from './panAndSelect.ts'
import { pressCanvas } from './press.ts'
import { toDesk, watchSurface } from './surface.ts'
import { bringIntoSight, centreWidget, followUndo, goToWidget, LEAST_READABLE_ZOOM, showBeginning } from './views.ts'
import { WebLayer } from './WebLayer.tsx'
import { wheelDesk } from './wheel.ts'

/** `isCovered`: another view of the desk lies over it. Everything stays mounted and waits. `isTiled`: its widgets stand as tiles. */
export function DeskCanvas({ isCovered = false, isTiled = false }: { isCovered?: boolean; isTiled?: boolean }) {
  const surface = useRef<HTMLDivElement>(null)
  const dots = useRef<HTMLDivElement>(null)
  const world = useRef<HTMLDivElement>(null)
  const shield = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => keepMounted(isCovered), [isCovered])
  useCanvas(surface, world, dots, shield)
  return (
    <div
      ref={surface}
      className={`${styles.surface} desk-paper`}
      data-canvas-surface="true"
      data-bare-canvas
      data-testid="desk-canvas"
      data-tiled={isTiled || undefined}
      inert={isCovered}
    >
      <div ref={dots} className={`${styles.dots} desk-paper`} />
      <div ref={world} className={styles.world} data-canvas-world>
        <BlankSheets />
        {isTiled ? <Tiles /> : <WireLayer />}
        <PresentationContext value={isTiled ? asTile : onDesk}>
          <Frames />
        </PresentationContext>
        <WebLayer />
      </div>
      <div ref={shield} className={styles.shield} data-bare-canvas data-shield hidden />
      {!isTiled && (
        <>
          <EdgePan surface={surface} />
          <PinnedLayer />
          <EmptyDesk />
          <DeskChrome />
        </>
      )}
      <IntakeLayer />
      <OfficeChooser />
    </div>
  )
}

const onDesk: Presentation = { surface: 'desk', display: 'object', editable: true }
/** The tile decides about its size, not what is written in it. */
const asTile: Presentation = { ...onDesk, surface: 'embedded' }

/** Just made: however it came, its maker wants to see it. A busy computer takes a while until it is there. */
const isNew = (id: string | null): id is string => !!id && Date.now() - (widgetById(id)?.createdAt ?? 0) < JUST_MADE
const JUST_MADE = 10_000

type Layer = RefObject<HTMLDivElement | null>

function EdgePan({ surface }: { surface: Layer }) {
  const { edgePanEnabled, edgePanSpeed } = useCanvasNavPrefs()
  const intensity = useEdgePan({ container: surface, disabled: !edgePanEnabled, maxSpeedPerSecond: 1100 * edgePanSpeed })
  return <EdgeGlow intensity={intensity} breathes={edgePanEnabled} />
}

function useCanvas(surfaceOf: Layer, worldOf: Layer, dotsOf: Layer, shieldOf: Layer) {
  useLayoutEffect(() => {
    const surface = surfaceOf.current
    const world = worldOf.current
    const dots = dotsOf.current
    const shield = shieldOf.current
    if (!surface || !world || !dots || !shield) return
    const forget = watchSurface(surface, () => followView(false))
    const stopCamera = startCamera(world, dots, shield)
    mountAfresh()

    /** The widget that was pressed last: it is in sight, and would move away from under the click. */
    let pressed: string | undefined
    const onPress = (event: PointerEvent) => {
      pressed = (event.target as Element).closest<HTMLElement>('[data-widget-id]')?.dataset.widgetId
      pressCanvas(event)
    }
    let loadedFor = useWidgetStore.getState().layoutHydratedFor
    const stop = useWidgetStore.subscribe((state, before) => {
      if (state.layoutHydratedFor !== loadedFor) {
        loadedFor = state.layoutHydratedFor
        if (!loadedFor) return unmountAll()
        warmBodies(state.widgets.map((widget) => widget.kind))
        mountAfresh()
        showBeginning()
      } else if (state.widgets !== before.widgets || state.activeWidgetId !== before.activeWidgetId) recull()
      if (state.centerToken !== before.centerToken && state.activeWidgetId) centreWidget(state.activeWidgetId)
      else if (state.activeWidgetId !== before.activeWidgetId && state.activeWidgetId !== pressed && isNew(state.activeWidgetId)) {
        if (state.zoom < LEAST_READABLE_ZOOM) goToWidget(state.activeWidgetId, 1)
        else bringIntoSight(state.activeWidgetId)
      }
    })

    const onMenu = (event: MouseEvent) => {
      if (event.defaultPrevented || isArranged() || !(event.target as Element).matches('[data-bare-canvas]')) return
      event.preventDefault()
      openCanvasMenu({ clientX: event.clientX, clientY: event.clientY, ...toDesk(event) })
    }
    const onDoubleClick = (event: MouseEvent) => {
      if (isArranged() || !(event.target as Element).matches('[data-bare-canvas]')) return
      openAddMenuAt({ clientX: event.clientX, clientY: event.clientY, ...toDesk(event) })
    }
    // Listened to by hand: React's own wheel listener may not keep the browser from zooming the page.
    surface.addEventListener('wheel', wheelDesk, { passive: false })
    surface.addEventListener('pointerdown', onPress)
    surface.addEventListener('contextmenu', onMenu)
    surface.addEventListener('dblclick', onDoubleClick)
    // On the document, so that the widgets under the pointer are asked before the desk: React hears them only at its root.
    const onDesk = (run: (event: DragEvent) => void) => (event: DragEvent) => surface.contains(event.target as Node) && run(event)
    const [onDragOver, onDrop] = [onDesk(handleCanvasDragOver), onDesk(handleCanvasDrop)]
    surface.addEventListener('drop', letGoOfText, true)
    document.addEventListener('dragover', onDragOver)
    document.addEventListener('drop', onDrop)
    return () => {
      stop()
      stopGlide()
      stopCamera()
      unmountAll()
      forget()
      surface.removeEventListener('wheel', wheelDesk)
      surface.removeEventListener('pointerdown', onPress)
      surface.removeEventListener('contextmenu', onMenu)
      surface.removeEventListener('dblclick', onDoubleClick)
      surface.removeEventListener('drop', letGoOfText, true)
      document.removeEventListener('dragover', onDragOver)
      document.removeEventListener('drop', onDrop)
    }
  }, [surfaceOf, worldOf, dotsOf, shieldOf])
  useEffect(listenToKeys, [])
  useEffect(followUndo, [])
}
