// Pictures, copy and layouts for designs.
import { call, object, type Page } from '../family.ts'
import type { SaveAnswer } from './exportDoc.ts'

export interface DesignExport {
  design: unknown
  title?: string
  format?: 'png' | 'pdf'
  /** With bleed and crop marks, for a printing house. */
  printMarks?: boolean
}

type Refusal = { ok: false; error: string; needsKey?: true }
export interface PictureRequest {
  prompt: string
  width?: number
  height?: number
}
export type PictureAnswer = { ok: true; dataUrl: string } | Refusal
export type PictureFileAnswer = { ok: true; fileId: string; originalName: string } | Refusal
export interface StockPhoto {
  id: string
  thumb: string
  full: string
  alt: string
  photographer: string
}
export type PhotoAnswer = { ok: true; photos: StockPhoto[] } | Refusal

export const design = {
  generateImage: call<(request: PictureRequest) => PictureAnswer>([object]),
  generateToFile: call<(request: PictureRequest) => PictureFileAnswer>([object], { channel: 'image:generateToFile' }),
  generateContent: call([object]),
  generateVariations: call([object]),
  planLayout: call([object]),
  /** A picture of the open page, or a PDF of all of them. */
  export: call<(design: DesignExport) => SaveAnswer>([object], { large: true }),
  searchPhotos: call<(search: { query: string; perPage?: number }) => PhotoAnswer>([object]),
  fetchImage: call<(picture: { url: string }) => PictureAnswer>([object]),
  removeBackground: call<(picture: { dataUrl: string }) => PictureAnswer>([object], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly design: Page<typeof design>
  }
}
