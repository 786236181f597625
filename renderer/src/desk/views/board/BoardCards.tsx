// The cards of one column, of which only those near the view are drawn.
import { useVirtualizer } from '@tanstack/react-virtual'
import { memo, type PointerEvent, useRef } from 'react'
import { markdownGist } from '../../../../../shared/markdown/markdownWords.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { useGlimpse, wordsOfGlimpse } from '../../../lib/widgetPreview/glimpses.ts'
import { RestContent } from '../../../lib/widgetPreview/RestContent.tsx'
import { textOfWidget } from '../../menus/widgetText.ts'
import { openInFullView, openItemMenu } from '../viewParts.ts'
import styles from './DeskBoard.module.css'

/** Of most cards; one that has only a name is shorter. */
const HEIGHT = 80

interface Props {
  items: readonly Widget[]
  onCardPress?: (event: PointerEvent, card: Widget) => void
  moveTo: (card: Widget) => readonly { title: string; onMove: () => unknown }[]
}

export function BoardCards({ items, onCardPress, moveTo }: Props) {
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => items[index]?.id ?? index,
    estimateSize: () => HEIGHT,
    gap: 8,
    overscan: 5,
  })
  return (
    <div ref={scroller} className={styles.cards} data-col-scroll>
      <div style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, start }) => {
          const card = items[index]
          return (
            card && (
              <div
                key={card.id}
                ref={rows.measureElement}
                data-index={index}
                style={{ transform: `translateY(${start}px)` }}
                data-card-id={card.id}
              >
                <button
                  type="button"
                  className={styles.card}
                  data-testid={`board-card-${card.id}`}
                  onPointerDown={onCardPress && ((event) => onCardPress(event, card))}
                  onClick={() => openInFullView(card)}
                  onContextMenu={(event) => openItemMenu(event, card, moveTo(card))}
                >
                  <CardFace card={card} />
                </button>
              </div>
            )
          )
        })}
      </div>
    </div>
  )
}

const SHOWN = 160
/** Formatting makes a text longer than what is read of it. */
const wordsAtStart = (text: string) => markdownGist(text.slice(0, 4 * SHOWN))

/** Kinds whose text is what the user has written. That of others is made for the search, and reads like it. */
const HAVE_WORDS: ReadonlySet<string> = new Set('sticky note markdown page living-doc card voice-recorder'.split(' '))

/** A longer one is cut on the card: its words are said again below. */
const LONGEST_TITLE = 28

const CardFace = memo(function CardFace({ card }: { card: Widget }) {
  const kind = findWidgetKind(card.kind)
  const title = widgetDisplayTitle(card)
  const glimpse = useGlimpse(card)
  const text = HAVE_WORDS.has(card.kind) ? wordsAtStart(textOfWidget(card)) : glimpse ? wordsOfGlimpse(glimpse) : ''
  return (
    <>
      <span className={styles.title}>
        <SymbolIcon name={kind?.icon ?? 'widgets'} size={16} style={toneStyle(kind?.tone)} />
        <strong>{title}</strong>
      </span>
      {text && (text !== title || title.length > LONGEST_TITLE) && <span className={styles.text}>{text.slice(0, SHOWN)}</span>}
      {!text && (
        <span className={styles.picture} inert>
          <RestContent widget={card} />
        </span>
      )}
    </>
  )
})
