// What can be seen at a glance of a widget whose content is kept elsewhere: enough for a small still picture.
import type { ChartType } from './table.ts'

export interface GlimpseBox {
  x: number
  y: number
  width: number
  height: number
  label: string
  color?: string
}
export type Glimpse =
  /** `figures`: the columns that stand at the right. */
  | { form: 'grid'; head: string[]; rows: string[][]; figures: number[] }
  | { form: 'text'; lines: { text: string; isHead?: boolean }[] }
  | { form: 'list'; items: { text: string; side?: string; done?: boolean }[] }
  | { form: 'chart'; type: ChartType; values: number[]; labels: string[] }
  | { form: 'boxes'; boxes: GlimpseBox[]; lines: [x1: number, y1: number, x2: number, y2: number][] }

/** A widget as far as its glimpse depends on it. */
export interface GlimpseQuestion {
  id: string
  taskId: string
  kind: string
  content: string
}
/** The kinds that have one. All others are drawn from their own record. */
export const GLIMPSED_KINDS: ReadonlySet<string> = new Set(
  'table chart doc sheet slides map design draw task-list attention inbox contacts drive portal task-link'.split(' '),
)
/** Longer content is no reference, and no glimpse is asked for. */
export const LONGEST_GLIMPSED_CONTENT = 8000
export const MOST_GLIMPSES_AT_ONCE = 60
