// Widgets built from a description.
import type { Result } from '../../shared/records/common.ts'
import type { CustomWidgetRecord } from '../../shared/records/customWidget.ts'
import { call, object, type Page, string } from '../family.ts'

export interface GenerateRequest {
  spec: string
  /** The widget to change; a new one is made without it. */
  currentCode?: string
  net?: boolean
  width?: number
  height?: number
}
export type GenerateAnswer = { ok: true; code: string; model: string } | { ok: false; error: string; needsKey?: true }
export interface NameAnswer {
  name: string
  icon: string
}
export type LibraryDraft = Pick<CustomWidgetRecord, 'code'> &
  Partial<Pick<CustomWidgetRecord, 'id' | 'name' | 'spec' | 'icon' | 'net' | 'width' | 'height'>>
interface Done {
  ok: true
}

export const customWidget = {
  generate: call<(request: GenerateRequest) => GenerateAnswer>([object]),
  suggestName: call<(request: { spec: string }) => NameAnswer>([object], { channel: 'customWidget:name' }),
  list: call<() => CustomWidgetRecord[]>(null),
  get: call<(id: string) => CustomWidgetRecord | null>([string]),
  save: call<(draft: LibraryDraft) => Result<{ widget: CustomWidgetRecord }>>([object]),
  delete: call<(id: string) => Done>([string]),
  markUsed: call<(id: string) => Done>([string]),
  /** The document of the widget with this host, for a frame that shows what it is given; the query is that of its address. */
  page: call<(host: string, query: string) => string>([string, string]),
  /** How many stand on the desk that has the most of them. */
  mostOnADesk: call<() => number>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly customWidget: Page<typeof customWidget>
  }
}
