// Pictures, copy and layouts for designs.

import type { ResearchOptions } from '../../shared/ai/research.ts'
import type { LayoutPlan } from '../../shared/design/plan/advice.ts'
import type { CopyBlock, DesignConcept } from '../../shared/design/templates/layouts.ts'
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

type NotWritten = { ok: false; error: string; needsApiKey?: true }
export interface CopyRequest {
  prompt: string
  /** "Instagram post". */
  designKind: string
  audience?: string
}
export type CopyAnswer = { ok: true; content: CopyBlock } | NotWritten
export type ConceptsAnswer = { ok: true; concepts: DesignConcept[] } | NotWritten

export interface LayoutRequest {
  /** Only the beginning of each block is told. */
  outline: readonly { i: number; kind: string; words: number; preview: string }[]
  styles: readonly { id: string; name: string; columns: number; blurb: string }[]
  page: { label: string; width: number; height: number }
}
export type LayoutAnswer = { ok: true; plan: LayoutPlan } | NotWritten

export interface DesignBrief {
  digest: string
  findings: readonly { severity: string; title: string; detail: string }[]
  text: string
  purpose?: string
}

export const design = {
  generateImage: call<(request: PictureRequest) => PictureAnswer>([object]),
  generateToFile: call<(request: PictureRequest) => PictureFileAnswer>([object], { channel: 'image:generateToFile' }),
  generateContent: call<(request: CopyRequest & ResearchOptions) => CopyAnswer>([object]),
  generateVariations: call<(request: CopyRequest & ResearchOptions & { count?: number }) => ConceptsAnswer>([object]),
  planLayout: call<(request: LayoutRequest) => LayoutAnswer>([object], { large: true }),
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
