// One section of the Focus screen. Grouped by queue, its items stand below the ones they belong to, and those of one desk together.

import { type CSSProperties, type DragEvent, type ReactNode, useMemo, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { INTENT_COLORS, INTENT_ICONS, type IntentClass } from '../../../../shared/workItems/intents.ts'
import { rankInList } from '../../../../shared/workItems/items.ts'
import { groupRowsByDesk, type ItemGroup } from '../../../../shared/workItems/lists.ts'
import { formatDay } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { flattenItemTree, type ItemTreeRow } from '../../workItems/index.ts'
import { labelOfStatus, openDesk, titleOfDesk } from '../nodeList.tsx'
import styles from './AttentionView.module.css'
import { dropItems, type ItemDrop, planDrop, tellNotMoved } from './itemMoves.ts'

/** More than this only on request: nobody works through hundreds at once. */
const MOST_ROWS = 25

/**
 * `folded` holds two sorts of key in one set, item ids and the desk keys made below, and `onFold`
 * takes either. The set and the dragged ids belong to the parent, since they are shared by all
 * sections.
 */
export interface AttentionSectionProps {
  section: ItemGroup
  byQueue: boolean
  now: number
  nodes: ReadonlyMap<string, Node>
  folded: ReadonlySet<string>
  onFold: (key: string) => void
  /** The items that the hand holds. */
  dragged: readonly string[]
  drawItem: (item: WorkItem, inDesk: boolean) => ReactNode
}

/**
 * Items become rows, rows lose what is folded away, the rest is cut to a first portion, and that
 * is split into runs by desk. Drops are aimed at the full `rows`, so folding or the cut does not
 * change what a drop is planned against. `isTarget` says that the pointer is over this section,
 * `onto` that it points at a certain row; with the first alone, the section as a whole is the
 * target.
 */
export function AttentionSection(props: AttentionSectionProps) {
  const { section, byQueue, now, nodes, folded, onFold, dragged, drawItem } = props
  const { queue, label, items } = section
  const [isTarget, setTarget] = useState(false)
  const [onto, setOnto] = useState<ItemDrop['onto']>()
  const [showsAll, setShowsAll] = useState(false)
  // Only the queue grouping shows a tree. Elsewhere every item is its own row at depth 0 without
  // children, in the order given, so no fold button appears.
  const rows = useMemo(
    () =>
      byQueue
        ? flattenItemTree(items, (item) => rankInList(item, now))
        : items.map((item): ItemTreeRow => ({ item, depth: 0, isChild: false, childCount: 0, descendants: 0 })),
    [items, byQueue, now],
  )
  // Folding comes before the cut, so hidden rows use up none of the first 25 and the "Show more"
  // count covers only rows that would really appear.
  const open = useMemo(() => withoutFolded(rows, folded), [rows, folded])
  const shown = showsAll ? open : open.slice(0, MOST_ROWS)
  const runs = byQueue ? groupRowsByDesk(shown) : [{ deskId: null, rows: shown }]
  const colour = INTENT_COLORS[queue as IntentClass]
  // Without this, `drop` is false, and spreading false adds no handlers: a section that is not
  // grouped by queue never accepts an item.
  const takesDrop = byQueue && dragged.length > 0
  const drop = takesDrop && {
    onDragOver(event: DragEvent) {
      // A browser allows a drop only where dragover was prevented, so this line is what makes the
      // section a target.
      event.preventDefault()
      setTarget(true)
      // The handler of a row runs before this one, as the event bubbles up. Over a heading or a
      // gap there is no row, and the old aim has to go, or the drop would land beside a row the
      // pointer has left.
      if (!(event.target as Element).closest('li')) setOnto(undefined)
    },
    onDragLeave(event: DragEvent<HTMLElement>) {
      // Dragleave also fires when the pointer passes from one child to another. As long as it
      // enters something inside the section, nothing has been left, and clearing here would make
      // the marks flicker.
      if (event.currentTarget.contains(event.relatedTarget as Element | null)) return
      setTarget(false)
      setOnto(undefined)
    },
    onDrop(event: DragEvent) {
      event.preventDefault()
      setTarget(false)
      setOnto(undefined)
      // `onto` is still the value of this render, so clearing the state just above does not lose
      // the aim. It is undefined when the section as a whole was the target.
      void dropItems({ ids: dragged, queue, rows, onto }).catch(tellNotMoved)
    },
  }
  /** The upper and the lower edge of a row mean beside it, its middle means below it. */
  const aim = (event: DragEvent<HTMLElement>, id: string) => {
    // For a row 40 pixels high whose top is at 100, a pointer at 108 gives 0.2 and 'before', at
    // 120 gives 0.5 and 'into', at 135 gives 0.875 and 'after'.
    const { top, height } = event.currentTarget.getBoundingClientRect()
    const share = (event.clientY - top) / height
    const position = share < 0.25 ? 'before' : share > 0.75 ? 'after' : 'into'
    // Dragover keeps firing while the pointer rests, so an aim that has not changed is not planned
    // again.
    if (onto?.id === id && onto.position === position) return
    const next = { id, position } as const
    // A trial run with the same arguments the real drop gets. An empty plan means that nothing
    // would move, and then the row shows no mark.
    const isTaken = planDrop({ ids: dragged, queue, rows, onto: next }).length > 0
    setOnto(isTaken ? next : undefined)
    // What stands in this section already, and finds no place here, stays where it is: it was not meant for the end of the list.
    if (isTaken || !dragged.every((one) => rows.some(({ item }) => item.id === one))) return
    // Keeps the event from the section's own handler, which would prevent the default and light
    // the section up. The browser therefore refuses a drop at this spot.
    event.stopPropagation()
    setTarget(false)
  }

  const draw = ({ item, depth, childCount }: ItemTreeRow, inDesk: boolean) => (
    <li
      key={item.id}
      className={join(depth > 0 && styles.child)}
      style={{ '--depth': depth } as CSSProperties}
      data-drop={takesDrop && onto?.id === item.id ? onto.position : undefined}
      onDragOver={takesDrop ? (event) => aim(event, item.id) : undefined}
    >
      {drawItem(item, inDesk)}
      {childCount > 0 && (
        <IconButton
          small
          icon={folded.has(item.id) ? 'chevron_right' : 'expand_more'}
          label={folded.has(item.id) ? `Show the ${childCount} below it` : 'Hide what is below it'}
          className={styles.fold}
          onClick={() => onFold(item.id)}
        />
      )}
    </li>
  )
  return (
    <section
      className={join('tinted', styles.section, takesDrop && isTarget && !onto && styles.target)}
      style={{ '--tint': colour ?? '#64748b' } as CSSProperties}
      aria-label={label}
      {...drop}
    >
      <h2>
        <SymbolIcon name={INTENT_ICONS[queue as IntentClass] ?? 'label'} size={16} />
        {label} <span>{items.length}</span>
        {takesDrop && isTarget && !onto && <em>move here</em>}
      </h2>
      {runs.map((run) => {
        // A run without a desk, or with one that is not among `nodes`, is drawn as a bare list
        // with no header, so its items stay visible.
        const desk = run.deskId ? nodes.get(run.deskId) : undefined
        if (!desk) {
          return (
            <ul key={run.rows[0]?.item.id} className={styles.list}>
              {run.rows.map((row) => draw(row, false))}
            </ul>
          )
        }
        // The queue is part of the key, so a desk that appears in two sections is folded in each
        // by itself. The prefix keeps it apart from item ids in the same set.
        const key = `desk:${queue}:${desk.id}`
        const isFolded = folded.has(key)
        return (
          <div key={key} className={styles.cluster}>
            <header>
              <IconButton small icon="desk" label="Open this desk" onClick={() => openDesk(desk.id)} />
              <button
                type="button"
                aria-expanded={!isFolded}
                data-tip={isFolded ? `Show the ${run.rows.length} tasks on this desk` : 'Hide this desk’s tasks'}
                onClick={() => onFold(key)}
              >
                <b>{titleOfDesk(desk)}</b>
                <small>
                  Desk: {labelOfStatus(desk.status)}
                  {desk.dueDate && ` · due ${formatDay(desk.dueDate, now)}`}
                </small>
                <span className={styles.count}>{run.rows.length}</span>
                <SymbolIcon name={isFolded ? 'chevron_right' : 'expand_more'} size={16} />
              </button>
            </header>
            {!isFolded && <ul className={styles.list}>{run.rows.map((row) => draw(row, true))}</ul>}
          </div>
        )
      })}
      {open.length > shown.length && (
        <Button tone="plain" small onClick={() => setShowsAll(true)}>
          Show {open.length - shown.length} more
        </Button>
      )}
    </section>
  )
}

/**
 * Relies on the order of a flattened tree, where all descendants of a row follow it directly. With
 * rows A, B, C, D, where A is folded and has 2 descendants, A is kept, `at` goes from 0 to 2, the
 * loop's own step makes it 3, and D is next. The folded row itself stays, or there would be
 * nothing left to unfold. Folded rows inside a skipped stretch need no handling of their own.
 */
function withoutFolded(rows: readonly ItemTreeRow[], folded: ReadonlySet<string>): ItemTreeRow[] {
  const shown: ItemTreeRow[] = []
  for (let at = 0; at < rows.length; at++) {
    const row = rows[at]
    if (!row) break
    shown.push(row)
    if (folded.has(row.item.id)) at += row.descendants
  }
  return shown
}
