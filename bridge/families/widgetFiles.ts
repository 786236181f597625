// Widgets kept as files, and the desks they are placed on.
import type { Result } from '../../shared/records/common.ts'
import type { Document } from '../../shared/records/document.ts'
import type { Widget } from '../../shared/records/widget.ts'
import type { WidgetFile, WidgetFileDraft, WidgetFilePlacement } from '../../shared/records/widgetFile.ts'
import { call, object, optional, type Page, string } from '../family.ts'

type WidgetPlace = Pick<Widget, 'taskId'> & Partial<Pick<Widget, 'x' | 'y' | 'width' | 'height'>>
/** `note`: what did not go along. */
type SavedFile = { ok: true; path: string; note?: string } | { ok: false; canceled: true } | { ok: false; error: string }
type ImportedFile =
  | { ok: true; kind: 'document'; document: Document }
  /** `kind`: the widget's. */
  | { ok: true; kind: string; file: WidgetFile }
  | { ok: false; canceled: true }
  | { ok: false; error: string }

export const widgetFiles = {
  create: call<(draft: WidgetFileDraft, options?: { defaultContent?: string }) => WidgetFile>([object, optional(object)], { large: true }),
  get: call<(id: string) => WidgetFile | null>([string]),
  list: call<() => WidgetFile[]>(null),
  /** `began`: the content from which that of the patch was written. */
  update: call<(id: string, patch: Partial<Pick<WidgetFile, 'title' | 'content' | 'color'>>, began?: string) => WidgetFile | null>(
    [string, object, optional(string)],
    {
      large: true,
    },
  ),
  instances: call<(id: string) => Widget[]>([string]),
  /** The desks that show each file. */
  placements: call<(ids: string[]) => Record<string, WidgetFilePlacement[]>>(null),
  place: call<(id: string, at: WidgetPlace) => Widget | null>([string, object]),
  createAndPlace: call<
    (draft: WidgetFileDraft, at: WidgetPlace, options?: { defaultContent?: string }) => { file: WidgetFile; widget: Widget }
  >([object, object, optional(object)], { large: true }),
  /** The file of a table, made when it has none. */
  ofTable: call<(tableId: string) => WidgetFile | null>([string]),
  promote: call<(widgetId: string) => WidgetFile | null>([string]),
  trash: call<(id: string) => boolean>([string]),
  export: call<(id: string) => SavedFile>([string]),
  import: call<(source: { text?: string; path?: string; parentId?: string | null }) => ImportedFile>(null, { large: true }),
  exportText: call<(of: { id: string }) => Result<{ name: string; text: string }>>([object], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly widgetFiles: Page<typeof widgetFiles>
  }
}
