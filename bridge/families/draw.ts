// The drawing studio.

import type { DrawScene, SceneProblem } from '../../shared/draw/scene/types.ts'
import type { DrawClipboardRead, DrawClipboardWrite } from '../../shared/interchange/clipboardRead.ts'
import type { SkippedFile } from '../../shared/pastedFiles.ts'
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
export interface DrawSceneRequest {
  prompt: string
  /** Of the artboard. */
  width: number
  height: number
  /** Colours that the drawing uses already. */
  palette?: readonly string[]
  /** What is to be drawn anew. */
  selection?: DrawScene
}
export type DrawSceneAnswer = { ok: true; scene: DrawScene; problems: SceneProblem[] } | { ok: false; error: string; needsKey?: true }

export type DrawPickPurpose = 'place' | 'open' | 'import' | 'replace'
export interface DrawFile {
  name: string
  bytes: Uint8Array
}
export interface DrawPickAnswer {
  ok: boolean
  files: DrawFile[]
  skipped: SkippedFile[]
}
export type DrawPdfPageAnswer =
  { ok: true; dataUrl: string; w: number; h: number; pages: number } | { ok: false; error: string; pages?: number }

export const draw = {
  generate: call<(request: DrawSceneRequest) => DrawSceneAnswer>([object]),
  /** For several files the path is the first one, and says how many more there are. */
  export: call<(request: DrawExportRequest) => SaveAnswer>([object], { large: true }),
  pickImportFiles: call<(request: { purpose: DrawPickPurpose }) => DrawPickAnswer>([object]),
  /** A page as a picture; they count from 1. */
  pdfPage: call<(request: { bytes: Uint8Array; page?: number }) => DrawPdfPageAnswer>([object], { large: true }),
  clipboardWrite: call<(request: DrawClipboardWrite) => Result>([object], { large: true }),
  clipboardRead: call<() => DrawClipboardRead>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly draw: Page<typeof draw>
  }
}
