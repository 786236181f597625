// The text of a card as it reads.
import { splitMentionSegments } from '../../../../shared/mentions/mentions.ts'
import { MentionChip } from '../../lib/mentions/MentionChip.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import styles from './card.module.css'
import { type CardPiece, parseCardInline } from './cardText.ts'

export const renderCardBody = (text: string) =>
  text.split('\n').map((line, index) => {
    const bullet = /^\s*[-*]\s+(.*)$/.exec(line)
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: lines are known by their place
      <p key={index} className={bullet ? styles.bullet : undefined}>
        {bullet && '• '}
        {line.trim() ? <Pieces text={bullet?.[1] ?? line} /> : '\u00a0'}
      </p>
    )
  })

const Pieces = ({ text }: { text: string }) =>
  parseCardInline(text).map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other identity
    <Piece key={index} piece={piece} />
  ))

function Piece({ piece }: { piece: CardPiece }) {
  if (piece.type === 'bold') return <strong>{piece.text}</strong>
  if (piece.type === 'italic') return <em>{piece.text}</em>
  if (piece.type === 'link') {
    return (
      <a
        href={piece.href}
        onClick={(event) => {
          event.preventDefault()
          event.stopPropagation()
          void openAddress(piece.href)
        }}
      >
        {piece.text}
      </a>
    )
  }
  return splitMentionSegments(piece.text).map((segment, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other identity
    segment.type === 'mention' ? <MentionChip key={index} mention={segment.mention} /> : segment.text,
  )
}
