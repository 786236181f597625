// What a widget shows while its body is not there: drawn from the record, and from a glimpse of what is kept elsewhere.
import type { CSSProperties, ReactNode } from 'react'
import { extractSearchText } from '../../../../shared/contentText/searchText.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import { GLIMPSED_KINDS } from '../../../../shared/records/glimpse.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { isForeign } from '../heldPictures/heldPictures.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { pageAddress } from '../link/pageAddress.ts'
import { bodyOfKind } from '../widgetBodies.ts'
import { fileAddressOf } from '../widgetFrame/fileAddress.ts'
import { WEB_KINDS } from '../widgetFrame/lookups.ts'
import { findWidgetKind } from '../widgetKinds.ts'
import { GlimpseContent } from './GlimpseContent.tsx'
import { useGlimpse } from './glimpses.ts'
import styles from './RestContent.module.css'

/**
 * Matches a picture's file ending, an inline image or a stored file's address, in any case of
 * letters. The ending must be the very last thing: "photo.PNG" passes, "photo.png?size=2" does
 * not.
 */
const PICTURE = /(?:\.(?:png|jpe?g|gif|webp|svg|avif)$)|^data:image|^zv-file:/i

/**
 * Runs of white space shrink to one space before the cut, so line breaks and indents do not use up
 * `length`.
 */
export const flatText = (content: string, length: number) => extractSearchText(content).replace(/\s+/g, ' ').trim().slice(0, length)

/** The stored object, or an empty one. */
function fieldsOf(content: string): Record<string, unknown> {
  const value = parseJson(content)
  // Arrays, null and bare values become an empty object too, so callers can take fields out
  // without a check. The fields stay unknown and go through `textOf`.
  return value && typeof value === 'object' && !Array.isArray(value) ? (value as Record<string, unknown>) : {}
}
const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** Many kinds hold only the id of what they show. */
const isReference = (content: string) => /^(?:zv-file:\/\/)?[\w:-]{8,}$/.test(content.trim())

/** The icon of the kind, and what can be read of the content. */
export function GlyphContent({ widget, icon, label }: { widget: Widget; icon?: string; label?: string }) {
  const kind = findWidgetKind(widget.kind)
  // A given label wins, even an empty one. Otherwise the content is read, unless `isReference`
  // takes it for an id: one unbroken run of eight or more word characters, colons or hyphens. An
  // id or an empty text gives way to the hint of the kind.
  return (
    <div className={styles.glyph}>
      <SymbolIcon name={icon ?? kind?.icon ?? 'apps'} size={28} />
      <span>{label ?? ((!isReference(widget.content) && flatText(widget.content, 140)) || kind?.hint)}</span>
    </div>
  )
}

const Lines = ({ text, empty }: { text: string; empty: string }) => (
  <div className={styles.text}>{text || <span className={styles.quiet}>{empty}</span>}</div>
)

type Draw = (widget: Widget) => ReactNode

/**
 * Content that is no picture, or whose address `isForeign` reports, gets the icon instead: no img
 * element is made, so the browser requests nothing.
 */
const picture: Draw = (widget) => {
  const address = fileAddressOf(widget.content)
  if (!PICTURE.test(widget.content.trim()) || isForeign(address)) return <GlyphContent widget={widget} />
  return <img className={styles.picture} src={pageAddress(address)} alt={widget.title} loading="lazy" draggable={false} />
}

/**
 * Keyed by widget kind. A kind without an entry is no error: `FromRecord` goes on to its general
 * drawings.
 */
const draws: Record<string, Draw> = {
  sticky: ({ content }) => <Lines text={content} empty="Empty note" />,
  note: ({ content }) => <Lines text={content} empty="Empty" />,
  markdown: ({ content }) => <Lines text={content} empty="Empty" />,
  page: ({ content }) => <Lines text={flatText(content, 300)} empty="Empty document" />,
  'living-doc': ({ content }) => <Lines text={flatText(content, 300)} empty="Will fill from this desk" />,
  image: picture,
  file: picture,
  'chat-thread': (widget) => <GlyphContent widget={widget} label={textOf(fieldsOf(widget.content).channelName) || 'Conversation'} />,
  agent({ content }) {
    const { instruction, output, lastOutput } = fieldsOf(content)
    // The instruction, then the current output or else the last one. Without either, the trim
    // takes off the line break that `join` leaves. The first part is never empty, so `empty` is
    // never shown.
    return <Lines text={[textOf(instruction) || 'No instruction', textOf(output) || textOf(lastOutput)].join('\n').trim()} empty="" />
  },
  shape({ content }) {
    const { fill, label } = fieldsOf(content)
    const style: CSSProperties = textOf(fill) ? { background: textOf(fill) } : {}
    return (
      <div className={styles.shape} style={style}>
        {textOf(label)}
      </div>
    )
  },
}

/**
 * Split into two components so that the hook in `Glimpsed` runs only for kinds that have glimpses.
 */
export const RestContent = ({ widget }: { widget: Widget }) =>
  GLIMPSED_KINDS.has(widget.kind) ? <Glimpsed widget={widget} /> : <FromRecord widget={widget} />

function Glimpsed({ widget }: { widget: Widget }) {
  const glimpse = useGlimpse(widget)
  // Undefined while the answer is awaited and null when there is nothing to see both fall back to
  // the record, so the place is filled at once and changes when a glimpse arrives.
  return glimpse ? <GlimpseContent glimpse={glimpse} /> : <FromRecord widget={widget} />
}

/**
 * From the most particular to the most general: the preview that the kind brings itself, the table
 * above, the address for web kinds, then icon and text.
 */
function FromRecord({ widget }: { widget: Widget }) {
  const Own = bodyOfKind(widget.kind)?.preview
  if (Own) return <Own widget={widget} />
  const draw = draws[widget.kind]
  if (draw) return draw(widget)
  // The line above it names the site.
  const address = widget.content.trim().replace(/^https?:\/\/(?:www\.)?|\/$/g, '')
  if (WEB_KINDS.has(widget.kind)) return <GlyphContent widget={widget} label={address || 'No URL'} />
  return <GlyphContent widget={widget} />
}
