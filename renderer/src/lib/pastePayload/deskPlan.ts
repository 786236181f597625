// Which widget fits what was pasted or dropped on a desk, and how large it starts.
import {
  type ClipboardForm,
  type DocNode,
  type ImageForm,
  normaliseLines,
  type RowsForm,
  type SvgForm,
} from '../../../../shared/interchange/forms.ts'
import { startSizeFor, tableWidgetStartWidth, type WidgetSize } from '../../../../shared/widgetSizes.ts'
import { preferRowsForms } from './clipboardForms.ts'

export type Verb = 'paste' | 'drop'
export type Picture = { svg: SvgForm } | ImageForm

type Content =
  | ({ widget: 'table' } & RowsForm)
  | { widget: 'page'; nodes: DocNode[] }
  | { widget: 'image'; picture: Picture }
  | { widget: 'markdown'; markdown: string }
  | { widget: 'sticky' | 'note'; text: string }
export type DeskPlan = { ok: true; lossy: readonly string[] } & WidgetSize & Content
export interface Refusal {
  ok: false
  reason: string
}

const STICKY = { width: 240, height: 200 }
/** More than a sticky shows at once. */
const LONG_TEXT = { characters: 400, lines: 12 }
const LARGEST_PICTURE = 640

function textPlan(text: string, lossy: readonly string[]): DeskPlan | null {
  const trimmed = normaliseLines(text).trim()
  if (!trimmed) return null
  const isLong = trimmed.length > LONG_TEXT.characters || trimmed.split('\n').length > LONG_TEXT.lines
  const size = (isLong && startSizeFor('note')) || STICKY
  return { ok: true, widget: isLong ? 'note' : 'sticky', text: trimmed, ...size, lossy }
}

/** Proportions stay; small pictures are not enlarged. */
export function fitPicture({ width = 360, height = 280 }: Partial<WidgetSize>): WidgetSize {
  const scale = Math.min(1, LARGEST_PICTURE / Math.max(width, height, 1))
  return { width: Math.max(160, Math.round(width * scale)), height: Math.max(120, Math.round(height * scale)) }
}

/** Paragraphs without anything that plain text could not say. */
const isPlain = (nodes: readonly DocNode[]): boolean =>
  nodes.every(
    ({ type, marks = [], content = [] }) =>
      (type === 'paragraph' || type === 'text' || type === 'hardBreak') && !marks.some(isSeen) && isPlain(content),
  )
/** Colours and fonts come along with every copy from a page, and nobody misses them. */
const isSeen = ({ type }: { type: string }) => type !== 'textStyle'

function tableSize({ rows }: RowsForm): WidgetSize {
  const columns = rows[0]?.length ?? 1
  return { width: tableWidgetStartWidth(columns), height: Math.min(560, Math.max(240, 120 + 34 * rows.length)) }
}

function planOf(one: ClipboardForm, forms: readonly ClipboardForm[]): DeskPlan | null {
  const { lossy } = one
  switch (one.kind) {
    case 'rows':
      return one.value.rows.length ? { ok: true, widget: 'table', ...structuredClone(one.value), ...tableSize(one.value), lossy } : null
    case 'docNodes': {
      if (!one.value.length) return null
      const text = forms.find((other) => other.kind === 'text')
      const plain = text && isPlain(one.value) ? textPlan(text.value, text.lossy) : null
      return plain ?? { ok: true, widget: 'page', nodes: structuredClone(one.value), width: 480, height: 400, lossy }
    }
    case 'image':
      return { ok: true, widget: 'image', picture: one.value, ...fitPicture(one.value), lossy }
    case 'svg':
      return { ok: true, widget: 'image', picture: { svg: one.value }, ...fitPicture(one.value), lossy }
    case 'markdown':
      return one.value.trim() ? { ok: true, widget: 'markdown', markdown: one.value, width: 460, height: 360, lossy } : null
    case 'link':
      return textPlan(
        one.value.label && one.value.label !== one.value.href ? `${one.value.label}\n${one.value.href}` : one.value.href,
        lossy,
      )
    case 'text':
      return textPlan(one.value, lossy)
    case 'native':
      return null
  }
}

export function planDeskPlacement(given: readonly ClipboardForm[], verb: Verb): DeskPlan | Refusal {
  const forms = preferRowsForms(given)
  for (const one of forms) {
    const plan = planOf(one, forms)
    if (plan) return plan
  }
  const reason =
    verb === 'drop'
      ? 'Nothing that was dropped can be placed on a desk.'
      : 'There is nothing on the clipboard that can be placed on a desk.'
  return { ok: false, reason }
}
