// What draws each kind of widget. A kinds.tsx in any folder below widgets/ exports `kinds`, a list of these; nothing else has to be told.
import { type ComponentType, createElement, lazy, useState } from 'react'
import type { DocType } from '../../../shared/records/document.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { documentEditorOf } from './documents/editors.tsx'
import type { ContextMenuItem } from './menu/items.ts'

export interface WidgetBodyProps {
  widget: Widget
  /** The place around it has a header of its own: the body leaves out its frame and draws its content alone. */
  inline?: boolean
}

export interface WidgetKindBody {
  kind: string | readonly string[]
  /** `() => import('./NoteWidget.tsx')`, whose default export draws the whole widget inside a `WidgetBodyFrame`. */
  load: () => Promise<{ default: ComponentType<WidgetBodyProps> }>
  /**
   * The content at rest, from the record alone: no stores, no effects, no calls. Shown until the body has loaded, while the desk is
   * seen from far away, and in lists. Without one, the widget shows its title.
   */
  preview?: ComponentType<{ widget: Widget }>
  /** For a body with a header of its own: the same at rest, so that nothing jumps when the body comes alive. */
  restHeader?: ComponentType<{ widget: Widget }>
  /** The same for what such a body shows at the end of that line. */
  restAside?: ComponentType<{ widget: Widget }>
  /**
   * Whether the content at rest looks in every way as it does alive. Such a body comes alive when somebody comes near it, or when the
   * window has nothing else to do.
   */
  isWholeAtRest?: (widget: Widget) => boolean
  /** Rows of the widget's own menu, asked for each time it opens. */
  menuRows?: (widget: Widget) => readonly ContextMenuItem[]
  /** The body has buttons of its own for the assistant: the frame offers no general set-up beside them. */
  hasOwnAi?: boolean
  /** Its content loads in a process of its own: the bodies in sight come alive together, so that all of them load at the same time. */
  loadsApart?: boolean
  /** Keeps the body mounted wherever the desk is scrolled to: for what plays, records or holds a live page. */
  keepMounted?: (widget: Widget) => boolean
  /** "none": nothing is drawn in places with a header of their own. "full": the same as on the desk. */
  inline?: 'none' | 'full'
}

interface Body extends WidgetKindBody {
  component: ComponentType<WidgetBodyProps>
  /** Whether its code is there, or will never be. */
  isSettled: boolean
}

function bodyFrom(entry: WidgetKindBody): Body {
  let loaded: ComponentType<WidgetBodyProps> | undefined
  const body: Body = {
    ...entry,
    isSettled: false,
    async load() {
      try {
        const module = await entry.load()
        loaded = module.default
        return module
      } finally {
        body.isSettled = true
      }
    },
    component: function LoadedBody(props) {
      // What has waited once is shown up to a third of a second after its code is there: React lets more of it gather.
      const [Own] = useState(() => loaded ?? Waiting)
      return createElement(Own, props)
    },
  }
  const Waiting = lazy(body.load)
  return body
}

const files = import.meta.glob<{ kinds?: WidgetKindBody[] }>('../widgets/**/kinds.tsx', { eager: true })
let bodies: Map<string, Body> | undefined

// Read at the first question, not while the files still load each other.
function all() {
  if (bodies) return bodies
  bodies = new Map()
  for (const [path, { kinds }] of Object.entries(files)) {
    if (!kinds) console.error(`[widgets] ${path} exports no list named "kinds"`)
    for (const entry of kinds ?? []) {
      const body = bodyFrom(entry)
      for (const kind of [entry.kind].flat()) bodies.set(kind, body)
    }
  }
  return bodies
}

export const bodyOfKind = (kind: string): Body | null => all().get(kind) ?? null

const OFFICE: Partial<Record<string, DocType>> = {
  doc: 'doc',
  sheet: 'sheet',
  slides: 'slides',
  map: 'map',
  design: 'design',
  draw: 'draw',
}

/** Whether such a widget can be worked with in this build. Menus and keys offer no others. */
export function isKindReady(kind: string): boolean {
  const docType = OFFICE[kind]
  return kind === 'section' || (docType ? documentEditorOf(docType) !== undefined : all().has(kind))
}

/** Loads the bodies of these kinds ahead of their first drawing. */
export function warmBodies(kinds: Iterable<string>) {
  for (const kind of new Set(kinds))
    bodyOfKind(kind)
      ?.load()
      .catch(() => {})
}
