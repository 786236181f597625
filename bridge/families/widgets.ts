// The widgets of desks.
import type { WriteOrigin } from '../../shared/records/common.ts'
import type { CopiedWidgets, MadeWithCopies, Widget, WidgetCopy, WidgetDraft, WidgetPatch } from '../../shared/records/widget.ts'
import { any, call, event, object, optional, type Page, string } from '../family.ts'
import { onExternalChange, widgetsChanged } from '../subscriptions.ts'

/** A table or a document has changed, and with it what these widgets show. */
export interface ShownChange {
  recordId: string
  widgetIds: string[]
  /** When it was last written. */
  at: number
  /** Another device wrote it, and what runs by itself has run there. */
  isReceived: boolean
}

export const widgets = {
  onExternalChange: { ...widgetsChanged, page: onExternalChange },
  get: call<(id: string) => Widget | null>([string]),
  listByTask: call<(deskId: string) => Widget[]>([string]),
  /** What can be seen of a desk at its opening, before the rest of a large one has arrived; a small desk comes whole. */
  listInView: call<
    (deskId: string, view: { x: number; y: number; width: number; height: number }) => { widgets: Widget[]; isWhole: boolean }
  >([string, object]),
  listByKind: call<(kind: string) => Widget[]>(null),
  countsByTask: call<(deskIds: string[]) => Record<string, number>>(null),
  create: call<(draft: WidgetDraft, origin?: WriteOrigin) => Widget>([object, optional(string)], { large: true }),
  /** Null when the desk is gone. */
  createOptional: call<(draft: WidgetDraft) => Widget | null>([object], { large: true }),
  /** `began`: the content from which that of the patch was written. What others have written since stays beside it. */
  update: call<(id: string, patch: WidgetPatch, origin?: WriteOrigin, began?: string) => Widget | null>(
    [string, object, optional(string), optional(string)],
    { large: true },
  ),
  delete: call<(id: string, origin?: WriteOrigin) => boolean>([string, optional(string)]),
  restore: call<(id: string, origin?: WriteOrigin) => boolean>([string, optional(string)]),
  /** Puts copies on a desk, with tables and documents of their own: all of them, or none. */
  copy: call<(deskId: string, copies: WidgetCopy[], templateId?: string) => CopiedWidgets>([string, any, optional(string)], {
    large: true,
  }),
  /** Takes it out of its sync group, with what it shows as its own. */
  separate: call<(id: string) => { widget: Widget; made: MadeWithCopies } | null>([string]),
  /** Undoes `copy`: what it made goes to the trash unless something else shows it by now. `bringBack` takes the answer. */
  takeBack: call<(made: MadeWithCopies) => MadeWithCopies>([object]),
  bringBack: call<(taken: MadeWithCopies) => Widget[]>([object]),
  bringToFront: call<(id: string) => Widget | null>([string]),
  /** At most once a second for each table and document. */
  onShownChanged: event<[change: ShownChange]>('widgets:shownChanged'),
}

declare module '../api.ts' {
  interface Api {
    readonly widgets: Page<typeof widgets>
  }
}
