// Widgets on a desk, the wires between them and the log of what wires wrote.

export interface Widget {
  id: string
  /** The desk it sits on. */
  taskId: string
  kind: string
  title: string
  /** Text whose form depends on the kind. */
  content: string
  x: number
  y: number
  width: number
  height: number
  zIndex: number
  color: string | null
  status: string | null
  pinned: boolean
  pinnedScreenX: number | null
  pinnedScreenY: number | null
  pinnedZone: string | null
  parentSectionId: string | null
  layout: string | null
  sourceAppId: string | null
  mode: string | null
  livingQuery: string | null
  livingGeneratedAt: number | null
  livingPaused: boolean
  createdAt: number
  updatedAt: number
  archived: boolean
  /** Widgets of one group show the same content; `wf:<id>` for the instances of a widget file. */
  syncGroupId: string | null
}
/** The same record under the name that sharing and files use. */
export type WidgetRecord = Widget

export interface WidgetDraft {
  id?: string
  taskId: string
  kind: string
  title?: string
  content?: string
  x?: number
  y?: number
  width?: number
  height?: number
  color?: string | null
  sourceAppId?: string | null
  mode?: string | null
  syncGroupId?: string | null
  pinned?: boolean
  pinnedZone?: string | null
  parentSectionId?: string | null
  layout?: string | null
  status?: string | null
  livingQuery?: string | null
  livingPaused?: boolean
}

/** A work widget to be copied: one of a desk, or what a template, an earlier state, a snippet or the clipboard keeps of one. */
export interface WidgetCopy extends Partial<Omit<Widget, 'taskId' | 'zIndex' | 'syncGroupId' | 'createdAt' | 'updatedAt'>> {
  kind: string
  /** It comes from the clipboard. After it was cut there it takes its document along, with comments and earlier versions. */
  isPasted?: boolean
  /** The copy stays in step with the widgets of this group, and shows the very table or document that they show. */
  inStepWith?: string
  /** Its wires to others that are copied with it, where they are not asked of the desk. */
  wires?: readonly CopiedWire[]
}
export type CopiedWire = Pick<WidgetLink, 'targetWidgetId' | 'type' | 'verb' | 'enabled'>
/** All that came into being with copies. */
export interface MadeWithCopies {
  widgets: string[]
  /** Under which the widgets stand in Files. */
  files: string[]
  tables: string[]
  documents: string[]
}
export interface CopiedWidgets {
  widgets: Widget[]
  /** Between the copies. */
  wires: WidgetLink[]
  made: MadeWithCopies
  /** The names of those that came empty, since the table or document that they showed is gone. */
  missing: string[]
}

export type WidgetPatch = Partial<Omit<Widget, 'id' | 'createdAt' | 'updatedAt'>>

export const WIRE_TYPES = ['context', 'transform', 'mirror'] as const
export type WireType = (typeof WIRE_TYPES)[number]

export interface WidgetLink {
  id: string
  sourceWidgetId: string
  targetWidgetId: string
  taskId: string
  createdAt: number
  type: WireType
  /** The wire's instruction. */
  verb: string
  enabled: boolean
  lastRunAt: number | null
  lastError: string | null
}
export type WidgetLinkPatch = Partial<Pick<WidgetLink, 'type' | 'verb' | 'enabled' | 'lastRunAt' | 'lastError'>>

export interface WireRun {
  id: string
  wireId: string
  taskId: string | null
  sourceWidgetId: string | null
  targetWidgetId: string | null
  sourceLabel: string | null
  wireType: string | null
  verb: string | null
  at: number
  prevContent: string | null
  nextContent: string | null
}
export type WireRunDraft = Omit<WireRun, 'id' | 'at'> & { at?: number }
