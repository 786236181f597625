// Widgets that hold text.
import type { CSSProperties } from 'react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { join } from '../../lib/kit/join.ts'
import richText from '../../lib/richText/richText.module.css'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { renderCardBody } from './CardBody.tsx'
import card from './card.module.css'
import { readCard } from './cardText.ts'
import { askForBrief } from './living/asking.ts'
import { NoteBlocks } from './NoteBlocks.tsx'
import { StaticText } from './StaticText.tsx'
import sticky from './StickyWidget.module.css'
import { STICKY_COLOURS } from './stickyColours.ts'
import styles from './text.module.css'

type Preview = NonNullable<WidgetKindBody['preview']>

/** As much as any frame can show. */
const FIRST = 6000
const startOf = (text: string) => (text.length > FIRST ? `${text.slice(0, FIRST)}…` : text)

const Still = ({ text, empty, lists, className }: { text: string; empty: string; lists?: boolean; className?: string }) => (
  <div className={join(styles.still, className)}>
    {text.trim() ? <NoteBlocks text={startOf(text)} lists={lists} /> : <p className={styles.faint}>{empty}</p>}
  </div>
)

const StickyDots: Preview = () => (
  <span className={sticky.colours} aria-hidden="true">
    {STICKY_COLOURS.map((hex) => (
      <button key={hex} type="button" tabIndex={-1} style={{ '--dot': hex } as CSSProperties} />
    ))}
  </span>
)
const StickyPreview: Preview = ({ widget }) => <Still text={widget.content} empty="Empty note" lists className={styles.hand} />
const NotePreview: Preview = ({ widget }) => <Still text={widget.content} empty="Empty" className={styles.read} />
const MarkdownPreview: Preview = ({ widget }) => (
  <Still text={widget.content.replace(/^#{1,6}\s+(.+)$/gm, '**$1**')} empty="Empty" lists className={styles.read} />
)

/** The tree of a stored text; null for one that is still Markdown. */
function storedTree(content: string): { content?: unknown } | null {
  const value = content.startsWith('{') ? parseJson(content) : null
  if (!isObject(value)) return null
  return isObject(value.doc) ? value.doc : value.type === 'doc' ? value : null
}
function PagePreview({ widget }: { widget: Widget }) {
  const tree = storedTree(widget.content)
  const empty = widget.kind === 'living-doc' ? 'Will fill from this desk' : 'Empty document'
  if (!widget.content.trim()) return <Still text="" empty={empty} className={styles.read} />
  if (!tree) return <MarkdownPreview widget={widget} />
  return (
    <div className={join(styles.read, richText.text)}>
      <StaticText tree={tree} />
    </div>
  )
}

function CardPreview({ widget }: { widget: Widget }) {
  const { title, body, accent, icon, bgFill } = readCard(widget.content)
  // The line above it names the widget already.
  const name = [icon, title === widget.title.trim() ? '' : title].filter(Boolean).join(' ')
  return (
    <div className={join(styles.still, styles.read)}>
      <i className={join('tinted', card.ground, bgFill && card.filled)} style={{ '--tint': accent } as CSSProperties} />
      {name && <strong>{name}</strong>}
      {body && renderCardBody(body)}
    </div>
  )
}

export const kinds: WidgetKindBody[] = [
  { kind: 'sticky', load: () => import('./StickyWidget.tsx'), preview: StickyPreview, restHeader: StickyDots },
  { kind: 'note', load: () => import('./NoteWidget.tsx'), preview: NotePreview },
  { kind: 'markdown', load: () => import('./MarkdownWidget.tsx'), preview: MarkdownPreview },
  {
    kind: 'page',
    load: () => import('./PageWidget.tsx'),
    preview: PagePreview,
    menuRows: ({ id, livingQuery }) =>
      livingQuery ? [] : [{ label: 'Make this a living page…', icon: 'auto_awesome', onClick: () => askForBrief(id) }],
  },
  { kind: 'living-doc', load: () => import('./living/LivingDocWidget.tsx'), preview: PagePreview },
  { kind: 'card', load: () => import('./CardWidget.tsx'), preview: CardPreview },
]
