// The canvas of the editor: what the pointer and the keys mean on it.
import {
  type DragEvent,
  type KeyboardEvent,
  type PointerEvent as ReactPointerEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { isLocked } from '../../../../shared/diagrams/layers.ts'
import { nodeSize } from '../../../../shared/diagrams/registry.ts'
import { tableDims } from '../../../../shared/diagrams/styles.ts'
import type { MapNode } from '../../../../shared/diagrams/types.ts'
import { join } from '../../lib/kit/join.ts'
import { isAskedByKey, openMenu } from '../../lib/menu/openMenu.ts'
import { openNodeLink } from '../actions/files.ts'
import { addLinkedShape, addShape, editNode, expandGroups, quickAdd } from '../actions/shapes.ts'
import { useBindings } from '../data/useBindings.ts'
import type { DiagramContext } from '../editor/context.ts'
import { edgeMenu, paneMenu, shapeMenu } from '../editor/contextMenus.ts'
import { answerKey, isOfWindow } from '../editor/keys.ts'
import { type DiagramSession, useDiagram } from '../editor/session.ts'
import { selectionOf, type Way } from '../graph/graph.ts'
import styles from './canvas.module.css'
import { chooseWithin, drawShape, moveShapes, pan, resizeShape, runGesture, turnShape } from './gestures.ts'
import { LabelField } from './LabelField.tsx'
import { LiveWidgets } from './LiveWidgets.tsx'
import { bendLine, bendsOf, drawLink, slideLabel, withWaypoints } from './lineGestures.ts'
import { Minimap } from './Minimap.tsx'
import { OthersShapes } from './OthersShapes.tsx'
import { QuickShapeMenu } from './QuickShapeMenu.tsx'
import { DiagramView } from './view.ts'
import { ZoomControl } from './ZoomControl.tsx'

/** What a press hit. */
type Hit = { node: MapNode } | { edge: string; label: boolean } | { mark: string } | null

function hitOf(session: DiagramSession, target: EventTarget | null): Hit {
  if (!(target instanceof Element)) return null
  const mark = target.closest<HTMLElement>('[data-mark]')?.dataset.mark
  if (mark) return { mark }
  const id = target.closest<SVGElement>('[data-node]')?.dataset.node
  const node = id === undefined ? undefined : session.page.nodes.find((one) => one.id === id)
  if (node) return { node }
  const edge = target.closest<SVGElement>('[data-edge]')?.dataset.edge
  return edge === undefined ? null : { edge, label: target.closest('text, rect') !== null }
}

/** Where a line was dropped on nothing: the shape that is chosen there is joined to it. */
interface Dropped {
  source: string
  port: string
  x: number
  y: number
  at: { x: number; y: number }
}

function cellAt(view: DiagramView, node: MapNode, event: { clientX: number; clientY: number }): readonly [number, number] {
  const { x, y } = view.session.camera.onPage(event)
  const { w, h } = nodeSize(node)
  const { rows, cols } = tableDims(node)
  const at = (part: number, whole: number, count: number) => Math.max(0, Math.min(count - 1, Math.floor((part / whole) * count)))
  return [at(y - node.y, h, rows), at(x - node.x, w, cols)]
}

interface DiagramCanvasProps {
  context: DiagramContext
  onDrop: (event: DragEvent) => void
  onDragOver: (event: DragEvent) => void
}

export function DiagramCanvas({ context, onDrop, onDragOver }: DiagramCanvasProps) {
  const { session } = context
  const host = useRef<HTMLDivElement>(null)
  const grid = useRef<HTMLDivElement>(null)
  const page = useRef<SVGSVGElement>(null)
  const above = useRef<SVGSVGElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const marks = useRef<SVGSVGElement>(null)
  const handles = useRef<HTMLDivElement>(null)
  const shield = useRef<HTMLDivElement>(null)
  const [view, setView] = useState<DiagramView | null>(null)
  const [dropped, setDropped] = useState<Dropped | null>(null)
  const isSpaceHeld = useRef(false)
  const tool = useDiagram((state) => state.tool)
  const editing = useDiagram((state) => state.editing)
  const isAnyChosen = useDiagram(({ selection }) => selection.nodes.size + selection.edges.size > 0)

  useLayoutEffect(() => {
    const made = new DiagramView(session, {
      host: host.current as HTMLElement,
      grid: grid.current as HTMLElement,
      page: page.current as SVGSVGElement,
      above: above.current as SVGSVGElement,
      content: content.current as HTMLElement,
      marks: marks.current as SVGSVGElement,
      handles: handles.current as HTMLElement,
      shield: shield.current as HTMLElement,
    })
    session.view = made
    setView(made)
    return () => {
      made.end()
      if (session.view === made) session.view = null
    }
  }, [session])

  useBindings(view)

  // Turning the wheel must not scroll or zoom the window as well, which only a listener that is not passive can hold.
  useEffect(() => {
    const own = host.current
    if (!own) return
    const onWheel = (event: WheelEvent) => {
      event.preventDefault()
      event.stopPropagation()
      const { camera } = session
      const unit = event.deltaMode === 1 ? 16 : 1
      if (event.ctrlKey || event.metaKey) {
        const by = Math.max(-60, Math.min(60, event.deltaY * unit))
        camera.zoomTo(camera.view.zoom * Math.exp(-by / 150), camera.onCanvas(event))
        return
      }
      const sideways = event.shiftKey && !event.deltaX
      camera.panBy(-(sideways ? event.deltaY : event.deltaX) * unit, sideways ? 0 : -event.deltaY * unit)
    }
    own.addEventListener('wheel', onWheel, { passive: false })
    return () => own.removeEventListener('wheel', onWheel)
  }, [session])

  const select = (node: MapNode, add: boolean) => {
    const { selection } = session.state
    const group = expandGroups(session.page, [node.id])
    if (!add) session.select(selectionOf(group))
    else session.select(selectionOf([...selection.nodes, ...group], selection.edges))
  }

  const pressMark = (made: DiagramView, event: PointerEvent, mark: string) => {
    const [word, what = '', ...rest] = mark.split(' ')
    const id = rest.join(' ')
    const node = made.nodeAt([...session.state.selection.nodes][0])
    const edge = session.page.edges.find((one) => one.id === id)
    if (word === 'open') {
      const { link } = session.page.nodes.find((one) => one.id === mark.slice(5)) ?? {}
      if (link) openNodeLink(session, link)
    } else if (word === 'port') {
      const from = made.nodeAt(id)
      if (!from) return
      const onNowhere = (end: PointerEvent) =>
        setDropped({ source: id, port: what, ...session.camera.onCanvas(end), at: session.camera.onPage(end) })
      runGesture(made, event, drawLink(made, event, from, what, onNowhere))
    } else if (edge) runGesture(made, event, bendLine(made, event, edge, word === 'curve' ? 'curve' : (word ?? ''), Number(what)))
    else if (node && word === 'resize') runGesture(made, event, resizeShape(made, event, node, Number(what)))
    else if (node && word === 'rotate') runGesture(made, event, turnShape(made, event, node))
    else if (node && word === 'add') quickAdd(session, node.id, what as Way)
  }

  const onPointerDown = (event: ReactPointerEvent) => {
    const press = event.nativeEvent
    const target = event.target as Element
    if (!view || target.closest('[data-own-pointer]')) return
    // The browser would begin a selection of text.
    event.preventDefault()
    // What was typed is written as its field loses the focus.
    session.focus()
    session.justWritten = null
    setDropped(null)
    if (press.button === 1 || (press.button === 0 && (isSpaceHeld.current || tool === 'pan'))) {
      runGesture(view, press, pan(view, press))
      return
    }
    if (press.button !== 0) return
    const add = press.shiftKey || press.ctrlKey || press.metaKey
    const shape = tool.startsWith('shape:') ? tool.slice(6) : tool === 'text' ? 'note' : null
    if (shape && !session.readOnly) {
      runGesture(
        view,
        press,
        drawShape(view, press, shape, (box) => addShape(session, shape, { box, edit: tool === 'text' })),
      )
      return
    }
    const hit = hitOf(session, press.target)
    if (!hit) {
      runGesture(
        view,
        press,
        chooseWithin(view, press, (ids) => expandGroups(session.page, ids)),
      )
    } else if ('mark' in hit) pressMark(view, press, hit.mark)
    else if ('edge' in hit) {
      const { selection } = session.state
      const edge = session.page.edges.find(({ id }) => id === hit.edge)
      const wasSelected = selection.edges.has(hit.edge)
      if (add && wasSelected)
        session.select(
          selectionOf(
            selection.nodes,
            [...selection.edges].filter((id) => id !== hit.edge),
          ),
        )
      else if (!wasSelected)
        session.select(add ? selectionOf(selection.nodes, [...selection.edges, hit.edge]) : selectionOf([], [hit.edge]))
      else if (edge && hit.label && !isLocked(edge, session.page.layers)) runGesture(view, press, slideLabel(view, press, edge))
    } else {
      const { node } = hit
      session.pressed = { node: node.id, cell: cellAt(view, node, event) }
      const wasSelected = session.state.selection.nodes.has(node.id)
      if (!wasSelected) select(node, add)
      runGesture(
        view,
        press,
        moveShapes(view, press, node, () => {
          const { selection } = session.state
          const group = expandGroups(session.page, [node.id])
          if (wasSelected && add)
            session.select(
              selectionOf(
                [...selection.nodes].filter((id) => !group.has(id)),
                selection.edges,
              ),
            )
          // Of several, a click without a drag chooses this one; the members of a group stay together.
          else if (wasSelected && (selection.edges.size || selection.nodes.size > group.size)) session.select(selectionOf(group))
        }),
      )
    }
  }

  const onDoubleClick = (event: React.MouseEvent) => {
    const hit = hitOf(session, event.target)
    if (!view || !hit || tool !== 'select') return
    if ('node' in hit) {
      const { node } = hit
      const isMember = node.groupId !== undefined && session.state.selection.nodes.size > 1
      if (isMember) session.select(selectionOf([node.id]))
      else editNode(session, node.id, cellAt(view, node, event))
      return
    }
    const [mark, index, ...rest] = 'mark' in hit ? hit.mark.split(' ') : []
    const edge = session.page.edges.find(({ id }) => id === ('edge' in hit ? hit.edge : rest.join(' ')))
    if (!edge) return
    if (mark === 'bend') {
      const bends = bendsOf(view, edge).toSpliced(Number(index), 1)
      session.update((graph) => ({ ...graph, edges: graph.edges.map((one) => (one === edge ? withWaypoints(one, bends) : one)) }))
      return
    }
    // The first press chooses a line, and puts the handle of its middle under the pointer.
    const isOnLine = !mark || mark === 'insert' || mark === 'curve'
    if (isOnLine && !session.readOnly && !isLocked(edge, session.page.layers)) session.edit({ edge: edge.id })
  }

  const onContextMenu = (event: React.MouseEvent) => {
    if ((event.target as Element).closest('[data-own-pointer], input, textarea')) return
    event.preventDefault()
    event.stopPropagation()
    const hit = hitOf(session, event.target)
    const { selection } = session.state
    if (hit && 'node' in hit && !selection.nodes.has(hit.node.id)) select(hit.node, false)
    if (hit && 'edge' in hit && !selection.edges.has(hit.edge)) session.select(selectionOf([], [hit.edge]))
    const isForChosen = hit ? 'mark' in hit : isAskedByKey(event)
    const onNothing = isForChosen ? !selection.nodes.size && !selection.edges.size : !hit
    const rows = onNothing
      ? paneMenu(context, session.camera.onPage(event))
      : (hit && 'edge' in hit) || !session.state.selection.nodes.size
        ? edgeMenu(context)
        : shapeMenu(context)
    openMenu(event, rows, { label: 'Diagram', refocus: () => session.focus() })
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.target !== host.current || event.nativeEvent.isComposing) return
    if (event.key === ' ') {
      isSpaceHeld.current = true
      host.current?.setAttribute('data-tool', 'pan')
      event.preventDefault()
    } else if (answerKey(context, event.nativeEvent)) event.preventDefault()
    else if (event.key === 'Escape' || isOfWindow(context, event.nativeEvent)) return
    // On a desk the keys of the desk would act as well.
    event.stopPropagation()
  }
  const onKeyUp = (event: KeyboardEvent) => {
    if (event.key !== ' ') return
    isSpaceHeld.current = false
    host.current?.setAttribute('data-tool', tool)
  }

  return (
    <div
      ref={host}
      className={styles.canvas}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys
      tabIndex={0}
      role="application"
      aria-label="Diagram"
      data-diagram-canvas=""
      data-tool={tool}
      data-chosen={isAnyChosen ? '' : undefined}
      onPointerDown={onPointerDown}
      onDoubleClick={onDoubleClick}
      onContextMenu={onContextMenu}
      onKeyDown={onKeyDown}
      onKeyUp={onKeyUp}
      onDragOver={onDragOver}
      onDrop={onDrop}
    >
      <div ref={grid} className={styles.grid} />
      <svg ref={page} className={styles.page} aria-hidden="false">
        <title>The open page</title>
      </svg>
      <div className={styles.lifted}>
        <svg ref={above} className={styles.page}>
          <title>What is held</title>
        </svg>
      </div>
      <div ref={content} className={styles.content}>
        {view && <LiveWidgets view={view} />}
        <OthersShapes />
        {view && editing && <LabelField key={JSON.stringify(editing)} view={view} editing={editing} />}
      </div>
      <svg ref={marks} className={styles.marks} aria-hidden="true" />
      <div ref={handles} className={styles.handles} />
      <div ref={shield} className={styles.shield} hidden />
      {dropped && (
        <QuickShapeMenu
          x={dropped.x}
          y={dropped.y}
          themeId={session.theme}
          onClose={() => setDropped(null)}
          onPick={(shape) => {
            setDropped(null)
            addLinkedShape(session, dropped.source, dropped.port, shape, dropped.at)
          }}
        />
      )}
      <div className={join(styles.corner, !context.onDesk && styles.clear)} data-own-pointer="">
        {view && <Minimap view={view} />}
        <ZoomControl session={session} />
      </div>
    </div>
  )
}
