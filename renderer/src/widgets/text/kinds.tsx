// Widgets that hold text.
import type { CSSProperties } from 'react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import richText from '../../lib/richText/richText.module.css'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { renderCardBody } from './CardBody.tsx'
import card from './card.module.css'
import { readCard } from './cardText.ts'
import { exporterOf } from './exports.ts'
import { askForBrief } from './living/asking.ts'
import { markdownTree } from './markdownTree.ts'
import { NoteBlocks } from './NoteBlocks.tsx'
import { hasTasks } from './noteText.ts'
import { StaticText } from './StaticText.tsx'
import sticky from './StickyWidget.module.css'
import { ROOMY_STICKY, STICKY_COLOURS } from './stickyColours.ts'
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

const StickyDots: Preview = ({ widget }) => (
  <span className={sticky.colours} aria-hidden="true">
    {STICKY_COLOURS.map((hex) => (
      <button
        key={hex}
        type="button"
        tabIndex={-1}
        aria-pressed={hex === (widget.color ?? STICKY_COLOURS[0])}
        style={{ '--dot': hex } as CSSProperties}
      />
    ))}
  </span>
)
const StickyTool = ({ icon, on = false }: { icon: string; on?: boolean }) => (
  <button type="button" tabIndex={-1} className={sticky.tool} aria-pressed={on}>
    <SymbolIcon name={icon} size={16} />
  </button>
)
const StickyTools: Preview = ({ widget }) => (
  <span className={sticky.tools} aria-hidden="true">
    <StickyTool icon="format_bold" />
    {widget.width >= ROOMY_STICKY && <StickyTool icon="format_list_bulleted" />}
    <StickyTool icon="checklist" on={hasTasks(widget.content)} />
  </span>
)
const StickyPreview: Preview = ({ widget }) => <Still text={widget.content} empty="Empty note" lists className={styles.hand} />
const NotePreview: Preview = ({ widget }) => <Still text={widget.content} empty="Empty" className={styles.read} />
const TreePreview = ({ tree }: { tree: { content?: unknown } }) => (
  <div className={join(styles.read, styles.measure, richText.text)}>
    <StaticText tree={tree} />
  </div>
)
const MarkdownPreview: Preview = ({ widget: { content } }) =>
  content.trim() ? <TreePreview tree={markdownTree(startOf(content))} /> : <Still text="" empty="Empty" className={styles.read} />

/** An empty text shows a field to write in. */
const hasText = ({ content }: { content: string }) => !!content.trim()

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
  return tree ? <TreePreview tree={tree} /> : <MarkdownPreview widget={widget} />
}

function CardPreview({ widget }: { widget: Widget }) {
  const { title, body, accent, icon, bgFill } = readCard(widget.content)
  // The line above it names the widget already.
  const name = title !== widget.title.trim() && [icon, title].filter(Boolean).join(' ')
  return (
    <div className={join(styles.still, styles.read)}>
      <i className={join('tinted', card.ground, bgFill && card.filled)} style={{ '--tint': accent } as CSSProperties} />
      {name && <strong>{name}</strong>}
      {body && renderCardBody(body)}
    </div>
  )
}

const CardHeader: Preview = ({ widget }) => {
  const { icon, title } = readCard(widget.content)
  return (
    <>
      <span className={join(card.emoji, !icon && card.none)}>{icon}</span>
      <span className={card.title}>{title || <span className={card.untitled}>Title</span>}</span>
    </>
  )
}

export const kinds: WidgetKindBody[] = [
  {
    kind: 'sticky',
    load: () => import('./StickyWidget.tsx'),
    preview: StickyPreview,
    restHeader: StickyDots,
    restAside: StickyTools,
    isWholeAtRest: hasText,
  },
  { kind: 'note', load: () => import('./NoteWidget.tsx'), preview: NotePreview, isWholeAtRest: hasText },
  {
    kind: 'markdown',
    load: () => import('./MarkdownWidget.tsx'),
    preview: MarkdownPreview,
    isWholeAtRest: hasText,
    menuRows({ id }) {
      const run = exporterOf(id)
      if (!run) return []
      return [
        {
          label: 'Export',
          icon: 'download',
          children: [
            { label: 'Export as HTML', icon: 'html', onClick: () => run('html') },
            { label: 'Export as PDF', icon: 'picture_as_pdf', onClick: () => run('pdf') },
          ],
        },
      ]
    },
  },
  {
    kind: 'page',
    load: () => import('./PageWidget.tsx'),
    preview: PagePreview,
    // A living page has a line about itself, and writes itself anew.
    isWholeAtRest: (widget) => !widget.livingQuery && hasText(widget),
    menuRows: ({ id, livingQuery }) =>
      livingQuery
        ? []
        : [
            { label: 'Draft with AI…', icon: 'edit_note', onClick: () => import('./draftPage.ts').then(({ draftPage }) => draftPage(id)) },
            { label: 'Make this a living page…', icon: 'auto_awesome', onClick: () => askForBrief(id) },
          ],
  },
  { kind: 'living-doc', load: () => import('./living/LivingDocWidget.tsx'), preview: PagePreview },
  {
    kind: 'card',
    load: () => import('./CardWidget.tsx'),
    preview: CardPreview,
    restHeader: CardHeader,
    isWholeAtRest: ({ content }) => !!readCard(content).body.trim(),
  },
]
