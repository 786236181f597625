// What the core reads from the system's clipboard for the whole application.
import type { PastedFiles } from '../pastedFiles.ts'

export interface ClipboardPicture {
  dataUrl: string
  /** 0 where nobody has measured it. */
  w: number
  h: number
}
export interface ClipboardRead {
  /** Copied objects of a drawing. */
  drawNative?: string
  svg?: string
  image?: ClipboardPicture
  text?: string
  html?: string
  /** The application's own forms, by their types. */
  custom?: Record<string, string>
  error?: string
}

/** For the drawing studio: either copied files or the other forms. */
export interface DrawClipboardRead {
  native?: string
  svg?: string
  image?: ClipboardPicture
  text?: string
  files?: PastedFiles['files']
  skippedFiles?: PastedFiles['skipped']
  error?: string
}
export interface DrawClipboardWrite {
  json: string
  svg: string
  png?: string
  /** Of the PNG to the drawing, from 1 to 8. */
  pngScale?: number
  /** The SVG alone, as plain text. */
  svgAsText?: boolean
}
