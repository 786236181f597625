// Content on its way from one place to another: the same thing in several forms, the richest first. A target takes the first it can hold.
import type { SnippetBody, SnippetKind } from '../records/snippet.ts'
import { escapeSigns } from './markdown/signs.ts'

/** A node of rich text. */
export interface DocNode {
  type: string
  attrs?: Record<string, unknown>
  content?: DocNode[]
  marks?: { type: string; attrs?: Record<string, unknown> }[]
  text?: string
}
export interface RowsForm {
  rows: string[][]
  /** The first row names the columns. */
  header: boolean
  /** How the cells looked where they come from, for places whose cells have looks too. */
  looks?: Pick<Extract<SnippetBody, { kind: 'sheet' }>, 'formats' | 'merges'>
}
export interface ImageForm {
  src: string
  alt?: string
  width?: number
  height?: number
  /** The stored file that holds the picture. */
  fileId?: string
}
export interface SvgForm {
  svg: string
  width: number
  height: number
  vector: boolean
  /** What the user calls the place it came from. */
  app: string
  /** The same without a ground, for editors that turn it into shapes of their own. */
  importSvg?: string
}
export interface FormValues {
  native: SnippetBody
  rows: RowsForm
  docNodes: DocNode[]
  markdown: string
  image: ImageForm
  svg: SvgForm
  text: string
  link: { href: string; label?: string }
}
export type FormKind = keyof FormValues
export type FormOf<K extends FormKind> = { [Kind in K]: { kind: Kind; value: FormValues[Kind]; lossy: readonly string[] } }[K]
/** `lossy`: whole sentences, each naming one thing that this form does not keep. */
export type ClipboardForm = FormOf<FormKind>

/** What a paste or a drop offers, and where it comes from when that is one of our own editors. */
export interface ClipboardOffer {
  /** The richest first. */
  forms: readonly ClipboardForm[]
  /** As users know the editor. */
  source?: string
  kind?: SnippetKind
  /** Why content of our own cannot be read here; nothing else of the clipboard is taken then. */
  refused?: string
}

export const form = <K extends FormKind>(kind: K, value: FormValues[K], lossy: readonly string[] = []) =>
  ({ kind, value, lossy }) as FormOf<K>

/** The first form of a kind the target accepts, in the order of the offer. */
export const pickBestForm = <K extends FormKind>(forms: readonly ClipboardForm[], kinds: readonly K[]): FormOf<K> | null =>
  (forms.find(({ kind }) => (kinds as readonly string[]).includes(kind)) as FormOf<K> | undefined) ?? null

export const normaliseLines = (text: string): string => text.replace(/\r\n?/g, '\n')

export const paragraphNode = (line: string): DocNode => ({ type: 'paragraph', ...(line && { content: [{ type: 'text', text: line }] }) })

export function tableNode({ rows, header }: RowsForm): DocNode {
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 1)
  return {
    type: 'table',
    content: rows.map((row, index) => ({
      type: 'tableRow',
      content: Array.from({ length: width }, (_, column) => ({
        type: header && index === 0 ? 'tableHeader' : 'tableCell',
        content: [paragraphNode(row[column] ?? '')],
      })),
    })),
  }
}

/** Markdown has no table without a header, so the first row always stands there. */
export function markdownTable(rows: readonly (readonly string[])[]): string {
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 0)
  const line = (row: readonly string[]) =>
    `| ${Array.from({ length: width }, (_, column) =>
      (row[column] ?? '')
        .replace(/\s*\r?\n\s*/g, ' ')
        .replaceAll('|', '\\|')
        .trim(),
    ).join(' | ')} |`
  const [first = [], ...rest] = rows
  return width ? [line(first), `|${' --- |'.repeat(width)}`, ...rest.map(line)].join('\n') : ''
}

/** The same for cells that hold plain text: in "3*4*5" each sign stays one. */
export const markdownTableOfTexts = (rows: readonly (readonly string[])[]): string =>
  markdownTable(rows.map((row) => row.map((text) => escapeSigns(text.trim()).replaceAll('\\|', '|').replace(/\r?\n/g, '<br>'))))

/** The size that an SVG gives itself, in whole pixels. */
export function sniffSvgSize(markup: string): { w: number; h: number } {
  const tag = /<svg(?=[\s>])[^>]*/i.exec(markup)?.[0] ?? ''
  const attribute = (name: string) => new RegExp(`\\s${name}\\s*=\\s*["']([^"']*)["']`, 'i').exec(tag)?.[1]?.trim() ?? ''
  const pixels = (text: string) => (/^\d*\.?\d+(?:px)?$/i.test(text) ? Number.parseFloat(text) : 0)
  const box = attribute('viewBox')
    .split(/[\s,]+/)
    .map(Number)
  const [, , boxWidth = 0, boxHeight = 0] = box.length === 4 && box.every(Number.isFinite) ? box : []
  const width = pixels(attribute('width')) || Math.max(0, boxWidth)
  const height = pixels(attribute('height')) || Math.max(0, boxHeight)
  if (!width && !height) return { w: 300, h: 150 }
  return { w: Math.round(width || height), h: Math.round(height || width) }
}
