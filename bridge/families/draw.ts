// The drawing studio.

import type { DrawClipboardRead, DrawClipboardWrite } from '../../shared/interchange/clipboardRead.ts'
import type { Result } from '../../shared/records/common.ts'
import { call, object, type Page } from '../family.ts'
import type { SaveAnswer } from './exportDoc.ts'

export interface DrawExportRequest {
  /** The drawing as it is now, in the form in which it is edited. */
  draw: unknown
  title?: string
  format: 'png' | 'svg' | 'pdf'
  /** One artboard, each as a file of its own, all in one picture, or all as pages. */
  scope?: 'artboard' | 'each' | 'canvas' | 'pages'
  artboardId?: string
}

export const draw = {
  generate: call([object]),
  /** For several files the path is the first one, and says how many more there are. */
  export: call<(request: DrawExportRequest) => SaveAnswer>([object], { large: true }),
  pickImportFiles: call([object]),
  pdfPage: call([object], { large: true }),
  clipboardWrite: call<(request: DrawClipboardWrite) => Result>([object], { large: true }),
  clipboardRead: call<() => DrawClipboardRead>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly draw: Page<typeof draw>
  }
}
