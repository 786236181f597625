// Formatted text at rest, drawn from its stored tree without an editor.
import type { CSSProperties, ReactNode } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import { HeldPicture } from '../../lib/heldPictures/HeldPicture.tsx'
import { SnippetEmbed } from '../../snippets/index.ts'
import styles from './text.module.css'

type Part = Record<string, unknown>

const MOST_BLOCKS = 60
const partsOf = (value: unknown): Part[] => (Array.isArray(value) ? value.filter(isObject) : [])

const MARKS: Record<string, (inner: ReactNode) => ReactNode> = {
  bold: (inner) => <strong>{inner}</strong>,
  italic: (inner) => <em>{inner}</em>,
  strike: (inner) => <s>{inner}</s>,
  underline: (inner) => <u>{inner}</u>,
  code: (inner) => <code>{inner}</code>,
  highlight: (inner) => <mark>{inner}</mark>,
  subscript: (inner) => <sub>{inner}</sub>,
  superscript: (inner) => <sup>{inner}</sup>,
  // Following it is the live text's affair.
  link: (inner) => <span className={styles.link}>{inner}</span>,
}

/** The line begun by a last break has no height of its own. */
function endsInBreak(block: Part): boolean {
  const last = partsOf(block.content).at(-1)
  return !last || last.type === 'hardBreak' || String(last.text ?? '').endsWith('\n')
}

function draw(part: Part): ReactNode {
  const attributes = isObject(part.attrs) ? part.attrs : {}
  const inner = () => <Parts of={part.content} />
  const align = typeof attributes.textAlign === 'string' ? ({ textAlign: attributes.textAlign } as CSSProperties) : undefined
  switch (part.type) {
    case 'text':
      return partsOf(part.marks).reduce<ReactNode>((text, mark) => MARKS[String(mark.type)]?.(text) ?? text, String(part.text ?? ''))
    case 'hardBreak':
      return <br />
    case 'heading': {
      const Heading = `h${Math.min(6, Math.max(1, Number(attributes.level) || 1))}` as 'h1'
      return <Heading style={align}>{inner()}</Heading>
    }
    case 'paragraph':
      return (
        <p style={align}>
          {inner()}
          {endsInBreak(part) && <br />}
        </p>
      )
    case 'bulletList':
      return <ul>{inner()}</ul>
    case 'orderedList':
      return <ol start={Number(attributes.start) || 1}>{inner()}</ol>
    case 'listItem':
      return <li>{inner()}</li>
    case 'taskList':
      return <ul data-type="taskList">{inner()}</ul>
    case 'taskItem':
      return (
        <li data-checked={attributes.checked === true}>
          <label>
            <input type="checkbox" checked={attributes.checked === true} readOnly tabIndex={-1} />
          </label>
          <div>{inner()}</div>
        </li>
      )
    case 'blockquote':
      return <blockquote>{inner()}</blockquote>
    case 'codeBlock':
      return (
        <pre>
          <code>{inner()}</code>
        </pre>
      )
    case 'horizontalRule':
      return <hr />
    case 'table':
      return (
        <table>
          <tbody>{inner()}</tbody>
        </table>
      )
    case 'tableRow':
      return <tr>{inner()}</tr>
    case 'tableHeader':
      return <th>{inner()}</th>
    case 'tableCell':
      return <td>{inner()}</td>
    case 'image':
      return (
        <HeldPicture
          src={String(attributes.src ?? '')}
          alt={String(attributes.alt ?? '')}
          width={Number(attributes.width) || undefined}
          style={{ maxWidth: '100%' }}
          loading="lazy"
        />
      )
    case 'snippetEmbed':
      return <SnippetEmbed snippetId={String(attributes.snippetId ?? '')} />
    default:
      return inner()
  }
}

const Parts = ({ of }: { of: unknown }) =>
  partsOf(of)
    .slice(0, MOST_BLOCKS)
    .map((part, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a text at rest does not change its order
      <Part key={index} part={part} />
    ))
const Part = ({ part }: { part: Part }) => draw(part)

export const StaticText = ({ tree }: { tree: { content?: unknown } }) => <Parts of={tree.content} />
