// What stands around a widget's body: the frame on the desk that holds it, or a place elsewhere that shows it.
import { type ComponentProps, type ComponentType, createContext, useContext } from 'react'
import type { SnippetBody, SnippetKind } from '../../../../shared/records/snippet.ts'
import type { ContextMenuItem } from '../menu/items.ts'

/** How a body takes what is pasted into it or dropped on it. */
export interface InsertTarget {
  /** Takes the system clipboard, for the menu's "Paste". */
  onPaste?: () => unknown
  /** How it takes a saved piece: which kinds, and a copy of one. */
  snippets?: {
    accepts: readonly SnippetKind[]
    insert(body: SnippetBody): Promise<{ ok: true; notice?: string } | { ok: false; reason: string }>
  }
  /** Handlers for the element of the body. */
  bodyProps?: Pick<ComponentProps<'div'>, 'onPaste' | 'onDrop' | 'onDragOver' | 'onDragLeave'>
}

export interface MenuRequest {
  /** The part of the widget that was pressed, and what it stands for. */
  granularity?: string
  payload?: Record<string, unknown>
  selectionText?: string
  rows?: readonly ContextMenuItem[]
}

export interface OuterFrame {
  /** The widget's name in the header, which can be renamed there. */
  Title: ComponentType<{ id: string; label: string }>
  /** The buttons at the end of the header. */
  /** `keepRoom`: something to press stands before them, which must not move when they come. */
  Controls: ComponentType<{ id: string; keepRoom?: boolean }>
  /** Opens the widget's menu at the pressed point. */
  openMenu(at: { clientX: number; clientY: number }, request?: MenuRequest): void
  setInsertTarget(target: InsertTarget | null): void
}

/** Null where a widget is drawn without a frame of the desk. */
export const OuterFrameContext = createContext<OuterFrame | null>(null)
export const useOuterFrame = () => useContext(OuterFrameContext)
/** The place in a pane's own header for the buttons that a body has beside its name. */
export const PaneAsideContext = createContext<HTMLElement | null>(null)
/** Bodies that draw these buttons themselves, where nothing around them does, leave them out there. */
export const useIsInPane = (): boolean => useContext(PaneAsideContext) !== null

export interface Presentation {
  /** "embedded": inside a document, a tile or a preview; the body takes the size of its container. */
  surface: 'desk' | 'embedded'
  /** "data": only the content, without the line that names it. */
  display: 'object' | 'data'
  /** False: nothing that changes the content is drawn, and the body writes nothing, not even a measured height. */
  editable: boolean
}
const onDesk: Presentation = { surface: 'desk', display: 'object', editable: true }
export const PresentationContext = createContext<Presentation>(onDesk)
export const usePresentation = () => useContext(PresentationContext)
