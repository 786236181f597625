// Markdown drawn as the assistant's answer. Each part is drawn by itself, so that a growing answer draws only its last one anew.
import { Fragment, memo, type ReactNode } from 'react'
import { type Block, parseMarkdown, splitMarkdown } from '../../../../../shared/markdown/blocks.ts'
import { type Inline, TAGS } from '../../../../../shared/markdown/inline.ts'
import { join } from '../../../lib/kit/join.ts'
import { pageAddress } from '../../../lib/link/pageAddress.ts'
import { openMentionAddress } from '../../../lib/mentions/openMention.ts'
import { openAddress } from '../../../lib/services/openAddress.ts'
import { hostOf } from '../../apply/hostOf.ts'
import { splitCitationMarkers } from '../citations.ts'
import { type Finding, markFindingSpans } from '../grounding.ts'
import styles from './Prose.module.css'

/** Keep its identity while nothing changes: the parts are drawn anew with every other one. */
export interface ProseStyle {
  /** Draws a source number. */
  cite?: (n: string) => ReactNode
  /** Details to check. */
  findings?: readonly Finding[]
  /** Words fade in as they arrive. */
  wave?: boolean
  /** Links would lead away from here; only their words are shown. */
  wordsOnly?: boolean
}
const plainStyle: ProseStyle = {}
const OUTSIDE = /^(?:https?|mailto):/i
const STORED = /^(?:zv-file:|data:image\/(?:png|jpe?g|gif|webp);)/i

const wordsIn = (nodes: readonly Inline[]): string =>
  nodes.map((node) => ('text' in node ? node.text : 'children' in node ? wordsIn(node.children) : '')).join('')

/** The words are the model's, so the site that they lead to stands behind them. */
function Link({ href, words: said, children }: { href: string; words: string; children: ReactNode }) {
  if (!OUTSIDE.test(href) && !href.startsWith('ombrix://')) return children
  const site = /^https?:/i.test(href) ? hostOf(href) : ''
  return (
    <a
      href={href}
      data-tip={site ? href : undefined}
      target="_blank"
      rel="noopener noreferrer"
      onClick={(event) => {
        event.preventDefault()
        event.stopPropagation()
        if (!openMentionAddress(href)) openAddress(href)
      }}
    >
      {children}
      {site && !said.includes(site) && <small> {site}</small>}
    </a>
  )
}

const words = (text: string) => text.match(/\s+|\S+/g) ?? []

function Words({ text, wave }: { text: string; wave?: boolean }) {
  if (!wave || !text.trim()) return text
  return words(text).map((word, index) =>
    word.trim() ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: words only ever arrive behind the others
      <span key={index} className={styles.arriving}>
        {word}
      </span>
    ) : (
      word
    ),
  )
}

function Text({ text, style: { cite, findings, wave } }: { text: string; style: ProseStyle }) {
  const plain = (part: string) =>
    (findings?.length ? markFindingSpans(part, findings) : [{ text: part, reason: undefined }]).map((piece, index) => {
      const key = index
      return piece.reason === undefined ? (
        <Words key={key} text={piece.text} wave={wave} />
      ) : (
        <mark key={key} className={styles.check} data-check={piece.reason} data-tip={piece.reason}>
          {piece.text}
        </mark>
      )
    })
  const pieces = cite ? splitCitationMarkers(text) : null
  if (!pieces) return plain(text)
  return pieces.map((piece, index) => {
    const key = index
    return <Fragment key={key}>{piece.type === 'text' ? plain(piece.text) : cite?.(piece.n)}</Fragment>
  })
}

export function InlineView({ nodes, style = plainStyle }: { nodes: readonly Inline[]; style?: ProseStyle }) {
  return nodes.map((node, index) => {
    const key = index
    switch (node.type) {
      case 'text':
        return <Text key={key} text={node.text} style={style} />
      case 'code':
        return <code key={key}>{node.text}</code>
      case 'break':
        return <br key={key} />
      case 'link':
        if (style.wordsOnly) return <InlineView key={key} nodes={node.children} style={style} />
        return (
          <Link key={key} href={node.href} words={wordsIn(node.children)}>
            <InlineView nodes={node.children} style={style} />
          </Link>
        )
      case 'image':
        if (style.wordsOnly) return node.alt
        // A picture from elsewhere would tell its server whatever the answer has put into its address.
        return STORED.test(node.src) ? (
          <img key={key} src={pageAddress(node.src)} alt={node.alt} loading="lazy" />
        ) : (
          <Link key={key} href={node.src} words={node.alt || node.src}>
            {node.alt || node.src}
          </Link>
        )
      default: {
        const Tag = ({ strong: 'strong', emphasis: 'em', strike: 'del', ...TAGS } as const)[node.type]
        return (
          <Tag key={key}>
            <InlineView nodes={node.children} style={style} />
          </Tag>
        )
      }
    }
  })
}

function BlockView({ block, style }: { block: Block; style: ProseStyle }) {
  switch (block.type) {
    case 'heading': {
      // The panel's own title stands above them.
      const Tag = `h${Math.min(6, block.level + 2)}` as 'h3'
      return (
        <Tag data-level={block.level}>
          <InlineView nodes={block.children} style={style} />
        </Tag>
      )
    }
    case 'paragraph':
      return (
        <p>
          <InlineView nodes={block.children} style={style} />
        </p>
      )
    case 'code':
      return (
        <pre data-language={block.language || undefined}>
          <code>{block.text}</code>
        </pre>
      )
    case 'quote':
      return (
        <blockquote>
          <Blocks blocks={block.blocks} style={style} />
        </blockquote>
      )
    case 'rule':
      return <hr />
    case 'list': {
      const items = block.items.map(({ checked, blocks }, index) => {
        const [first, ...rest] = blocks
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a text has no other names for its items
          <li key={index} className={checked === null ? undefined : styles.task}>
            {checked !== null && <input type="checkbox" checked={checked} readOnly tabIndex={-1} aria-label={checked ? 'Done' : 'Open'} />}
            {first?.type === 'paragraph' ? (
              <InlineView nodes={first.children} style={style} />
            ) : (
              first && <BlockView block={first} style={style} />
            )}
            <Blocks blocks={rest} style={style} />
          </li>
        )
      })
      return block.start === null ? <ul>{items}</ul> : <ol start={block.start}>{items}</ol>
    }
    case 'table': {
      const cells = (row: readonly Inline[][], Tag: 'th' | 'td') =>
        row.map((cell, column) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: columns have no names of their own
          <Tag key={column} style={{ textAlign: block.align[column] ?? undefined }}>
            <InlineView nodes={cell} style={style} />
          </Tag>
        ))
      return (
        <div className={styles.table}>
          <table>
            <thead>
              <tr>{cells(block.head, 'th')}</tr>
            </thead>
            <tbody>
              {block.rows.map((row, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: rows of a text have no ids
                <tr key={index}>{cells(row, 'td')}</tr>
              ))}
            </tbody>
          </table>
        </div>
      )
    }
  }
}

const Blocks = ({ blocks, style }: { blocks: readonly Block[]; style: ProseStyle }) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: a growing text only adds at its end
  blocks.map((block, index) => <BlockView key={index} block={block} style={style} />)

const Part = memo(function Part({ text, style }: { text: string; style: ProseStyle }) {
  return <Blocks blocks={parseMarkdown(text)} style={style} />
})

export function Prose({ markdown, style = plainStyle, settled = style, className }: ProseProps) {
  const parts = splitMarkdown(markdown)
  return (
    <div className={join(styles.prose, className)}>
      {parts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a growing text only adds at its end
        <Part key={index} text={part} style={index === parts.length - 1 ? style : settled} />
      ))}
    </div>
  )
}
export interface ProseProps {
  markdown: string
  style?: ProseStyle
  /** For the parts that do not change any more. */
  settled?: ProseStyle
  className?: string
}
