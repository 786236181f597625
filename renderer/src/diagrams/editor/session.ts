// One open diagram: its body with the earlier ones, the page that is shown and what is selected on it. Every change goes through
// `updateBody`, which is the one place that knows whether the diagram may be changed.
import { createContext, useContext, useRef } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { nodeBox } from '../../../../shared/diagrams/boxes.ts'
import { diagramPageAt, diagramPageIndex, diagramPageList, newDiagramId, replaceDiagramPage } from '../../../../shared/diagrams/pages.ts'
import type { MapBody, MapEdge, MapNode, MapSettings, MapViewport } from '../../../../shared/diagrams/types.ts'
import { mergeBodies } from '../../../../shared/liveDocuments/mergeBodies.ts'
import { mergeStep } from '../../../../shared/liveDocuments/mergeStored.ts'
import { EditHistory, type FirstLetter } from '../../editorKit/index.ts'
import type { LivePeople } from '../../lib/documents/liveEditing.ts'
import { DiagramCamera } from '../canvas/camera.ts'
import { type DiagramGraph, type DiagramSelection, NOTHING } from '../graph/graph.ts'
import type { GuideLine } from '../graph/guides.ts'

/** "shape:" is followed by the id of a shape. */
export type DiagramTool = 'select' | 'pan' | 'text' | `shape:${string}`

/** A shape's label, a line's label, or a cell of a table. */
export type Editing =
  { node: string; cell?: readonly [row: number, column: number] /** The letters that began it. */; typed?: string } | { edge: string }

/** What the session asks of the canvas. */
export interface OpenCanvas {
  fit(): void
  shownAs: (node: MapNode) => MapNode
}

export interface OpenDialog {
  id: string
  props?: Readonly<Record<string, unknown>>
}

export interface DiagramState {
  body: MapBody
  page: number
  selection: DiagramSelection
  editing: Editing | null
  tool: DiagramTool
  guides: readonly GuideLine[]
  /** Something follows the pointer: what stands around the canvas waits until it rests. */
  live: boolean
  status: string | null
  dialog: OpenDialog | null
  find: boolean
  /** The floating panels, in the order in which they were opened. */
  panels: readonly string[]
  /** Beside the canvas. */
  pane: string | null
  canUndo: boolean
  canRedo: boolean
}

/** Where somebody is in a diagram, apart from what stands in it. */
export interface DiagramPlace extends Pick<DiagramState, 'selection' | 'tool' | 'find' | 'panels' | 'pane'> {
  pageId: string
  view: MapViewport
}

export interface Step {
  body: MapBody
  pageId: string
  selection: DiagramSelection
}

export interface SessionOptions {
  readOnly: boolean
  onChange: (body: MapBody) => void
  /** Of a diagram that others change too. */
  history?: EditHistory<Step> | undefined
  /** Of the same diagram when it was open before. */
  earlier?: EditHistory<Step> | undefined
}

/** The page as it lies in the body: the same records as long as nothing on it changes. */
export const pageOf = ({ body, page }: Pick<DiagramState, 'body' | 'page'>): DiagramGraph =>
  page === 0 ? body : (body.pages?.[page - 1] ?? body)

const STATUS_TIME = 8000

export class DiagramSession {
  readonly store: StoreApi<DiagramState>
  readonly readOnly: boolean
  readonly camera = new DiagramCamera()
  /** Writes what is being typed. */
  commitTyping: (() => void) | null = null
  /** Something was typed into the open field. */
  hasTyped = false
  /** Of a tool, pressed while a shape was selected. */
  firstLetter: FirstLetter | null = null
  /** Where a key has just ended the writing: letters that follow at once go on there, on a new line. */
  justWritten: Editing | null = null
  /** Of the shape that was pressed last: letters go into that cell. */
  pressed: { node: string; cell: readonly [row: number, column: number] } | null = null
  /** While the canvas is there. */
  view: OpenCanvas | null = null
  /** Who else has it open, when it is a shared one. */
  people: LivePeople | undefined
  readonly #onChange: (body: MapBody) => void
  readonly #history: EditHistory<Step>
  readonly #isShared: boolean
  #statusTimer: ReturnType<typeof setTimeout> | undefined
  /** A shared diagram tells of one's own steps back and forth as it tells of the others' changes. */
  #isTravelling = false
  /** Where each page was left. */
  readonly #views = new Map<string, MapViewport>()
  /** The last body that was handed on. */
  #saved: MapBody
  #isOver = false

  constructor(body: MapBody, { readOnly, onChange, history, earlier }: SessionOptions) {
    this.#isShared = history !== undefined
    this.#history = history ?? earlier ?? new EditHistory<Step>({ pause: 700, isSame: (a, b) => a.body === b.body })
    this.readOnly = readOnly
    this.#onChange = onChange
    this.#saved = body
    this.store = createStore<DiagramState>(() => ({
      body,
      page: 0,
      selection: NOTHING,
      editing: null,
      tool: 'select',
      guides: [],
      live: false,
      status: null,
      dialog: null,
      find: false,
      panels: [],
      pane: null,
      canUndo: this.#history.canUndo,
      canRedo: this.#history.canRedo,
    }))
  }

  /** Before another page is shown. */
  #leavePage(): void {
    this.#views.set(this.#step().pageId, this.camera.view)
  }

  get memory(): EditHistory<Step> {
    return this.#history
  }
  get state(): DiagramState {
    return this.store.getState()
  }
  get page(): DiagramGraph {
    return pageOf(this.state)
  }
  get settings(): MapSettings {
    return this.state.body.settings ?? {}
  }
  get theme(): string | undefined {
    return this.settings.theme
  }

  #step(): Step {
    const { body, page, selection } = this.state
    return { body, pageId: diagramPageAt(body, page)?.id ?? '', selection }
  }
  #put(body: MapBody, part: Partial<DiagramState>): void {
    this.store.setState({ ...part, body, canUndo: this.#history.canUndo, canRedo: this.#history.canRedo })
  }
  #hand(): void {
    const { body } = this.state
    if (body === this.#saved) return
    this.#saved = body
    // Moving about is no change of the diagram, but what is saved opens where it was left.
    // Where each of several people looks is their own.
    const keepsView = this.camera.element && !this.#isShared
    this.#onChange(keepsView ? replaceDiagramPage(body, this.state.page, { ...this.page, viewport: this.camera.view }) : body)
  }

  /**
   * Puts another body in place of the current one. Changes with the same key that follow each other quickly are one step to undo;
   * with false there is none: whoever calls took a `checkpoint` before.
   */
  updateBody(change: (body: MapBody) => MapBody, key?: string | false, part: Partial<DiagramState> = {}): boolean {
    const { body } = this.state
    const next = change(body)
    // An answer that comes after the editor was left would write over what another one has saved since.
    if (this.readOnly || this.#isOver || next === body) return false
    if (key !== false) this.#history.record(this.#step(), key)
    this.#put(next, part)
    if (!this.state.live) this.#hand()
    return true
  }

  /** How it is looked at, in a diagram that may not be changed: nothing of it is handed on. */
  showOnly(change: (body: MapBody) => MapBody): void {
    this.#put(change(this.state.body), {})
  }

  /** The same for a stored diagram. Undo takes back only what was done here. */
  takeStored(next: MapBody): void {
    const carry = (shown: Step, step: Step, now: Step) => ({ ...step, body: mergeStep(shown.body, step.body, now.body) })
    this.#history.takeIn(this.#step(), { ...this.#step(), body: next }, carry)
    this.takeIn(next)
  }

  /** What others have changed meanwhile; no step of one's own. What the hand holds just now stays where it is. */
  takeIn(next: MapBody): void {
    const { body, live, selection, editing } = this.state
    const merged = live ? mergeBodies(this.#saved, body, next) : next
    this.#saved = next
    const page = Math.max(0, diagramPageIndex(merged, this.#step().pageId))
    const { nodes, edges } = pageOf({ body: merged, page })
    const there = new Set([...nodes, ...edges].map(({ id }) => id))
    const left = (ids: ReadonlySet<string>) =>
      [...ids].every((id) => there.has(id)) ? ids : new Set([...ids].filter((id) => there.has(id)))
    const typedAt = editing && ('edge' in editing ? editing.edge : editing.node)
    const typed = editing && 'node' in editing && this.hasTyped && !this.#isTravelling ? editing.node : null
    const lost = typed && !there.has(typed) ? this.page.nodes.find(({ id }) => id === typed) : undefined
    // Before anything is drawn, so that its field stays open.
    if (lost) queueMicrotask(() => this.#putBack(lost))
    this.#put(merged, {
      page,
      selection: { nodes: left(selection.nodes), edges: left(selection.edges) },
      editing: typedAt && (lost || there.has(typedAt)) ? editing : null,
    })
  }
  /** Somebody else deleted the shape in which this person writes. */
  #putBack(node: MapNode): void {
    if (!this.update((graph) => ({ ...graph, nodes: [...graph.nodes, node] }))) return
    this.tell('Somebody deleted this shape while you were writing in it. It is still here, with your words.')
  }

  update(change: (graph: DiagramGraph) => DiagramGraph, key?: string | false, part?: Partial<DiagramState>): boolean {
    const { page } = this.state
    return this.updateBody(
      (body) => {
        const before = pageOf({ body, page })
        const after = change(before)
        return after === before ? body : replaceDiagramPage(body, page, after)
      },
      key,
      part,
    )
  }

  /** The page that an answer belongs to, which may have gone meanwhile. */
  notePage(): () => boolean {
    const { pageId } = this.#step()
    return () => {
      const page = diagramPageIndex(this.state.body, pageId)
      if (page < 0) {
        this.tell('The page this was made for is not there any more.')
        return false
      }
      if (page !== this.state.page) this.gotoPage(page)
      return true
    }
  }

  /** Before an interaction whose many small changes are recorded as this one. */
  checkpoint(): void {
    if (this.readOnly) return
    this.#history.record(this.#step())
    this.store.setState({ canUndo: this.#history.canUndo, canRedo: this.#history.canRedo })
  }
  startLive(): void {
    this.store.setState({ live: true })
  }
  endLive(part: Partial<DiagramState> = {}): void {
    this.store.setState({ ...part, live: false, guides: [] })
    this.#hand()
  }

  /** Puts back what was at the last `checkpoint`, as if nothing had begun. */
  callOffLive(): void {
    const before = this.#history.drop()
    if (before) this.#put(before.body, { selection: before.selection })
    this.endLive()
  }

  #travel(to: Step | undefined): void {
    if (!to) return
    const page = Math.max(0, diagramPageIndex(to.body, to.pageId))
    this.#put(to.body, { page, selection: to.selection, editing: null })
    this.#hand()
  }
  /** Menus and strips leave the caret where it is, and what is being typed is written only as its field is left. */
  settle(): void {
    if (this.state.editing) this.focus()
  }
  readonly undo = (): void => {
    this.settle()
    this.#go(() => this.#history.undo(this.#step()))
  }
  readonly redo = (): void => {
    this.settle()
    this.#go(() => this.#history.redo(this.#step()))
  }
  #go(find: () => Step | undefined): void {
    if (this.readOnly || this.state.live) return
    this.#isTravelling = true
    const step = find()
    this.#isTravelling = false
    this.#travel(step)
  }

  select(selection: DiagramSelection): void {
    this.store.setState({ selection })
  }
  gotoPage(page: number): void {
    if (page === this.state.page || !diagramPageList(this.state.body)[page]) return
    // What is being typed belongs to the page that is left.
    this.settle()
    this.#leavePage()
    this.store.setState({ page, selection: NOTHING, editing: null })
  }
  /** Goes where the open page was left, when something can be seen there; else all of it is shown. */
  showPage(): void {
    const { camera, page } = this
    const stored = this.#views.get(this.#step().pageId) ?? page.viewport
    if (stored && (stored.x || stored.y || stored.zoom !== 1)) {
      camera.set(stored)
      const { x, y, w, h } = camera.seen
      const isSeen = page.nodes.some((node) => {
        const box = nodeBox(node)
        return box.x < x + w && box.x + box.w > x && box.y < y + h && box.y + box.h > y
      })
      if (isSeen) return
    }
    this.view?.fit()
  }
  edit(editing: Editing | null): void {
    this.justWritten = null
    this.store.setState({ editing })
    if (!editing) this.focus()
  }

  newEdge(source: string, target: string, sourceHandle?: string, targetHandle?: string): MapEdge {
    const { defaultEndArrow } = this.settings
    return {
      id: newDiagramId('e', new Set(this.page.edges.map(({ id }) => id))),
      source,
      target,
      style: 'solid',
      ...(sourceHandle && { sourceHandle }),
      ...(targetHandle && { targetHandle }),
      ...(defaultEndArrow && defaultEndArrow !== 'arrow' && { endArrow: defaultEndArrow }),
    }
  }

  get place(): DiagramPlace {
    const { selection, tool, find, panels, pane } = this.state
    return { selection, tool, find, panels, pane, pageId: this.#step().pageId, view: this.camera.view }
  }
  /** What is still there of it. */
  resume({ pageId, view, selection, ...others }: DiagramPlace): void {
    const page = Math.max(0, diagramPageIndex(this.state.body, pageId))
    const { nodes, edges } = pageOf({ body: this.state.body, page })
    const kept = (items: readonly { id: string }[], ids: ReadonlySet<string>) => new Set(items.flatMap(({ id }) => (ids.has(id) ? id : [])))
    this.store.setState({ ...others, page, selection: { nodes: kept(nodes, selection.nodes), edges: kept(edges, selection.edges) } })
    this.camera.set(view)
  }

  focus(): void {
    this.camera.element?.focus({ preventScroll: true })
  }
  /** One line in the bar below; it goes by itself. */
  tell(status: string | null): void {
    clearTimeout(this.#statusTimer)
    this.store.setState({ status: status || null })
    if (status) this.#statusTimer = setTimeout(() => this.store.setState({ status: null }), STATUS_TIME)
  }
  openDialog(id: string, props?: OpenDialog['props']): void {
    this.store.setState({ dialog: props ? { id, props } : { id } })
  }
  closeDialog(): void {
    this.store.setState({ dialog: null })
    this.focus()
  }
  togglePanel(id: string): void {
    this.store.setState(({ panels }) => ({ panels: panels.includes(id) ? panels.filter((one) => one !== id) : [...panels, id] }))
  }

  end(): void {
    this.commitTyping?.()
    if (this.state.live) this.endLive()
    this.#isOver = true
    clearTimeout(this.#statusTimer)
  }
}

const Session = createContext<DiagramSession | null>(null)
export const DiagramSessionProvider = Session.Provider

export function useDiagramSession(): DiagramSession {
  const session = useContext(Session)
  if (!session) throw new Error('This stands outside a diagram editor.')
  return session
}
export const useDiagram = <T>(selector: (state: DiagramState) => T): T => useStore(useDiagramSession().store, selector)

/** As it was when nothing moved last. Bars and panels would otherwise be drawn again with every frame of a drag. */
export function useDiagramAtRest<T>(selector: (state: DiagramState) => T): T {
  const kept = useRef<{ value: T } | null>(null)
  return useDiagram((state) => {
    if (!state.live || !kept.current) kept.current = { value: selector(state) }
    return kept.current.value
  })
}
