// Wires between widgets.
import type { WidgetLink, WidgetLinkPatch, WireType } from '../../shared/records/widget.ts'
import { call, object, optional, type Page, string } from '../family.ts'

export const widgetLinks = {
  listByTask: call<(deskId: string) => WidgetLink[]>([string]),
  /** Null for a wire from a widget to itself. */
  create: call<(sourceWidgetId: string, targetWidgetId: string, deskId: string, type?: WireType, id?: string) => WidgetLink | null>([
    string,
    string,
    string,
    optional(string),
    optional(string),
  ]),
  update: call<(id: string, patch: WidgetLinkPatch) => WidgetLink | null>([string, object]),
  delete: call<(id: string) => boolean>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly widgetLinks: Page<typeof widgetLinks>
  }
}
