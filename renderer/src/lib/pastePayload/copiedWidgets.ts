// Work widgets on the clipboard: what stands there beside their plain text, so that they come back as what they were.
import { importCustomWidgetContent } from '../../../../shared/customWidgets/content.ts'
import { sha256Hex } from '../../../../shared/draw/doc/assets.ts'
import { newId } from '../../../../shared/newId.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { PRIVATE_WIDGET_KINDS } from '../../../../shared/sharing/privateKinds.ts'

export const WIDGETS_TYPE = 'application/x-ombrix-widgets'
const VERSION = 1
const MOST = 500
/** The sum of the last copy, for every window of the application. */
const OWN_COPY = 'zv.copiedWidgets'

/** Places count from the corner of the whole group, or of the section for what stands in one. */
export interface CopiedWidget
  extends Pick<Widget, 'id' | 'kind' | 'title' | 'content' | 'color' | 'x' | 'y' | 'width' | 'height' | 'status'>,
    Pick<Widget, 'mode' | 'sourceAppId' | 'layout' | 'livingQuery' | 'livingPaused'> {
  /** The index of its section in the list. */
  section: number | null
}

/** `texts`: what each of them shows, for places that hold no widgets. */
export function writeCopiedWidgets(widgets: readonly CopiedWidget[], texts: readonly string[] = []): string {
  const text = JSON.stringify({ version: VERSION, widgets, ...(texts.length && { texts }) })
  localStorage.setItem(OWN_COPY, sha256Hex(text))
  return text
}

/** Any page can put widgets under the words that are copied from it: those may read, send and change nothing here by themselves. */
function strangersContent(kind: string, content: string): string {
  if (kind === 'custom') return importCustomWidgetContent(content)
  return PRIVATE_WIDGET_KINDS.has(kind) ? '' : content
}

const textOr = <T>(value: unknown, other: T) => (typeof value === 'string' ? value : other)
const numberOr = (value: unknown, other: number) => (Number.isFinite(value) ? Math.round(Number(value)) : other)

export function readCopiedTexts(text: string): string[] {
  const value = parseJson(text)
  return isObject(value) && Array.isArray(value.texts) ? value.texts.map((one) => textOr(one, '')) : []
}

/** Null for text of another program. */
export function readCopiedWidgets(text: string): CopiedWidget[] | null {
  const value = text ? parseJson(text) : null
  if (!isObject(value) || value.version !== VERSION || !Array.isArray(value.widgets)) return null
  const isOwn = localStorage.getItem(OWN_COPY) === sha256Hex(text)
  const widgets = value.widgets.slice(0, MOST).flatMap((one, index): CopiedWidget[] => {
    if (!isObject(one) || typeof one.kind !== 'string' || !one.kind) return []
    const { kind, section } = one
    const content = textOr(one.content, '')
    return [
      {
        id: isOwn ? textOr(one.id, newId()) : newId(),
        kind,
        title: textOr(one.title, ''),
        content: isOwn ? content : strangersContent(kind, content),
        color: textOr(one.color, null),
        mode: textOr(one.mode, null),
        sourceAppId: textOr(one.sourceAppId, null),
        layout: textOr(one.layout, null),
        status: textOr(one.status, null),
        livingQuery: textOr(one.livingQuery, null),
        livingPaused: !isOwn || one.livingPaused === true,
        x: numberOr(one.x, 0),
        y: numberOr(one.y, 0),
        width: Math.max(40, numberOr(one.width, 260)),
        height: Math.max(40, numberOr(one.height, 200)),
        section: Number.isInteger(section) && Number(section) >= 0 && Number(section) < index ? Number(section) : null,
      },
    ]
  })
  return widgets.length ? widgets : null
}
