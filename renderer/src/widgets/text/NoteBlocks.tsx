// Stickies and notes as they read: drawn from the text alone.
import type { ReactNode } from 'react'
import { splitMentionSegments } from '../../../../shared/mentions/mentions.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { MentionChip } from '../../lib/mentions/MentionChip.tsx'
import styles from './NoteBlocks.module.css'
import { type NoteBlock, readNoteLine, splitBold, splitNoteBlocks } from './noteText.ts'

/** Bold runs and mentions of one line or cell. */
export function renderInlineBold(text: string): ReactNode {
  if (!text.includes('**') && !text.includes('](ombrix://')) return text
  return splitMentionSegments(text).map((segment, index) =>
    segment.type === 'mention' ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other identity
      <MentionChip key={index} mention={segment.mention} />
    ) : (
      splitBold(segment.text).map((piece, at) => {
        // The same words may stand in a line twice.
        const key = `${index} ${at}`
        return piece.bold ? <strong key={key}>{piece.text}</strong> : piece.text
      })
    ),
  )
}

interface NoteBlocksProps {
  text: string
  /** Stickies have task boxes and bullets; notes show these lines as they are. */
  lists?: boolean
  onToggle?: (line: number) => void
}

export const NoteBlocks = ({ text, ...rest }: NoteBlocksProps) =>
  splitNoteBlocks(text).map((block) =>
    block.type === 'table' ? <Table key={block.index} {...block} /> : <Line key={block.index} {...block} {...rest} />,
  )

function Line({ text, index, lists, onToggle }: { text: string; index: number } & Omit<NoteBlocksProps, 'text'>) {
  const line = readNoteLine(text)
  if (line.type === 'empty') return <p>{'\u00a0'}</p>
  if (!lists || line.type === 'text') return <p>{renderInlineBold(text)}</p>
  if (line.type === 'bullet') return <p className={styles.item}>• {renderInlineBold(line.text)}</p>
  const icon = <SymbolIcon name={line.done ? 'check_box' : 'check_box_outline_blank'} size={16} filled={line.done} />
  return (
    <p className={styles.task} data-done={line.done || undefined}>
      {onToggle ? (
        <button
          type="button"
          aria-pressed={line.done}
          aria-label={line.done ? 'Mark not done' : 'Mark done'}
          onClick={(event) => {
            event.stopPropagation()
            onToggle(index)
          }}
        >
          {icon}
        </button>
      ) : (
        <i>{icon}</i>
      )}
      <span>{renderInlineBold(line.text)}</span>
    </p>
  )
}

function Table({ headers, rows }: Omit<Extract<NoteBlock, { type: 'table' }>, 'type' | 'index'>) {
  const cells = (row: readonly string[], Cell: 'th' | 'td') =>
    headers.map((_, column) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: columns are known by their place
      <Cell key={column}>{renderInlineBold(row[column] ?? '')}</Cell>
    ))
  return (
    <table className={styles.table}>
      <thead>
        <tr>{cells(headers, 'th')}</tr>
      </thead>
      <tbody>
        {rows.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows are known by their place
          <tr key={index}>{cells(row, 'td')}</tr>
        ))}
      </tbody>
    </table>
  )
}
