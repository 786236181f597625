import type { SnippetBody, SnippetKind } from '../../records/snippet.ts'
import type { SlideTheme } from '../../slides/types.ts'
import type { ClipboardForm } from '../forms.ts'

export type Verb = 'paste' | 'drop'
export type BodyOf<K extends SnippetKind> = Extract<SnippetBody, { kind: K }>

export interface Incoming {
  /** The content as it was, when it comes from one of our own editors. */
  body?: SnippetBody | undefined
  /** The richest first. */
  forms: readonly ClipboardForm[]
  verb: Verb
  /** Of the slide or page that takes it. */
  size?: { w: number; h: number }
  theme?: SlideTheme
}
export interface Refused {
  ok: false
  /** A whole sentence. */
  reason: string
}
export type Converted<K extends SnippetKind> = { ok: true; body: BodyOf<K>; lossy: string[] } | Refused
export type Conversion<K extends SnippetKind> = (incoming: Incoming) => Converted<K>
