// "Your desks": what stands at the top of the workspace, desks and rooms side by side, each with a picture of what lies on it.
import { useMemo, useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { Node } from '../../../shared/records/node.ts'
import { looseWidgets } from '../lib/deskGeometry/sections.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { join } from '../lib/kit/join.ts'
import { PageHeader } from '../lib/page/PageHeader.tsx'
import { VirtualRows } from '../lib/page/VirtualRows.tsx'
import { startNewDeskFlow } from '../lib/services/newDesk.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useDeskWidgets } from './deskWidgets.ts'
import index from './list/IndexView.module.css'
import { menuOn, QuickActions } from './list/items.tsx'
import { delay, FRAME } from './list/modes.tsx'
import { useCards, useFresh } from './list/useCards.ts'
import { nodeMenu, openDesk, openRoom, titleOfDesk } from './nodeList.tsx'
import { contentsOf } from './roomContents.ts'
import styles from './rooms.module.css'
import { DeskPicture, RoomPicture } from './Thumbnails.tsx'

const PICTURE_HEIGHT = 144
/**
 * Given to VirtualRows as the height of a row. Beside the picture it leaves 212 - 144 = 68 for
 * title and facts, so a change to either number has to keep them in step.
 */
const CARD_HEIGHT = 212
/**
 * The right-click menu and the quick actions of a card share this.
 */
const menu = { itemMenu: nodeMenu, titleOf: titleOfDesk }
/**
 * Null stands for no room, so the desk is made at the top level.
 */
const newDesk = () => startNewDeskFlow(null)

/** Top-level desks and rooms, in their order. */
export const listEntries = (nodes: readonly Node[]): Node[] =>
  nodes
    .filter(({ kind, parentId, archived }) => !parentId && !archived && (kind === 'task' || kind === 'folder'))
    .sort((a, b) => a.sortOrder - b.sortOrder || a.createdAt - b.createdAt)

/**
 * Cuts the entries into lines as wide as the measured number of columns and hands these to
 * VirtualRows, with a "New desk" tile after the last card.
 */
export default function DeskGallery() {
  const { nodes, loaded } = useNodeStore()
  // Kept as state and not as a ref: when the element appears, the gallery renders again, and
  // useCards and VirtualRows get the real element in place of null.
  const [page, setPage] = useState<HTMLDivElement | null>(null)
  const { columns, cardWidth } = useCards(page)
  const fresh = useFresh()
  // listEntries sorts the copy that filter made, so the array in the store keeps its order.
  const entries = useMemo(() => listEntries(nodes), [nodes])
  const { desksOf } = useMemo(() => contentsOf(nodes), [nodes])
  // Stands below the hooks, which have to run in the same order at every render. Before loading is
  // done, an empty list does not yet mean that there are no desks.
  if (!loaded) return null
  if (!entries.length) {
    return (
      <div className={index.page}>
        <EmptyState
          className={index.empty}
          icon="desk"
          title="No desks yet"
          action={
            <Button tone="primary" icon="add" onClick={newDesk}>
              New desk
            </Button>
          }
        >
          A desk is a canvas you fill with notes, files, browsers and tools. Create your first one to get started.
        </EmptyState>
      </div>
    )
  }
  // The 1 is the "New desk" tile. With 3 columns, 5 entries give two lines, from 0 and 3, and the
  // tile fills the last place; 6 entries give a third line that holds the tile alone.
  const lines = Array.from({ length: Math.ceil((entries.length + 1) / columns) }, (_, line) => line * columns)
  const rows = lines.map((from) => {
    const shown = entries.slice(from, from + columns)
    // The ids are part of the key, so a line whose cards change or swap places counts as another
    // line.
    return {
      key: `${from} ${shown.map(({ id }) => id).join()}`,
      height: CARD_HEIGHT,
      // A function, so that building the lines does not yet create any cards.
      draw: () => (
        <div className={index.cards} style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
          {shown.map((entry, at) => (
            <Card key={entry.id} entry={entry} desks={desksOf(entry.id)} index={from + at} width={cardWidth - FRAME} />
          ))}
          {shown.length < columns && (
            <button type="button" className={styles.newDesk} onClick={newDesk}>
              <SymbolIcon name="add" size={20} />
              New desk
            </button>
          )}
        </div>
      ),
    }
  })
  return (
    <div ref={setPage} className={join(index.page, fresh && index.fresh)}>
      <PageHeader title="Your desks" subtitle="Every desk is a canvas. Open one to bring its notes, files and tools to the surface." />
      <div className={styles.gallery}>
        <VirtualRows rows={rows} scroller={page} gap={12} />
      </div>
    </div>
  )
}

interface CardProps {
  entry: Node
  /** Of a room. */
  desks: readonly string[]
  /**
   * The place in the whole gallery, not in the line; the card's delay is taken from it.
   */
  index: number
  /**
   * Of the picture, which is narrower than the card by FRAME.
   */
  width: number
}

function Card({ entry, desks, index: at, width }: CardProps) {
  // listEntries lets through only tasks and folders, so what is no folder is a desk.
  const isRoom = entry.kind === 'folder'
  const size = { width, height: PICTURE_HEIGHT }
  return (
    <article className={index.card} style={delay(at)} onContextMenu={menuOn(menu, entry)}>
      <div className={index.thumb}>
        {isRoom ? <RoomPicture deskIds={desks} size={size} /> : <DeskPicture deskId={entry.id} size={size} />}
      </div>
      <span className={index.titleLine}>
        <SymbolIcon name={isRoom ? 'folder' : 'task'} size={16} className={styles.kind} />
        <button type="button" className={index.title} onClick={() => (isRoom ? openRoom(entry) : openDesk(entry.id))}>
          {titleOfDesk(entry)}
        </button>
      </span>
      <p className={index.meta}>{isRoom ? contents(desks.length, 'desk') : <ItemCount deskId={entry.id} />}</p>
      <QuickActions config={menu} item={entry} />
    </article>
  )
}

/**
 * A count of 0 reads as "empty".
 */
const contents = (count: number, thing: string) => (count ? counted(count, thing) : 'empty')

/**
 * A component of its own because it needs a hook, which Card could not call for desks alone. While
 * the widgets are not known it shows nothing, since "empty" would be a claim. Only loose widgets
 * count.
 */
function ItemCount({ deskId }: { deskId: string }) {
  const [widgets] = useDeskWidgets([deskId])
  return widgets ? contents(looseWidgets(widgets).length, 'item') : null
}
