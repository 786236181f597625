// The five ways to show the same things.
import { useVirtualizer } from '@tanstack/react-virtual'
import { type CSSProperties, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { figures, Table } from '../../lib/kit/Table.tsx'
import { type VirtualRow, VirtualRows } from '../../lib/page/VirtualRows.tsx'
import type { Bucket } from './arrange.ts'
import styles from './IndexView.module.css'
import { dragProps, ItemTitle, type ListTools, menuOn, openItem, QuickActions, SelectionMark } from './items.tsx'
import type { IndexViewConfig } from './types.ts'

export interface ModeProps<T> {
  tools: ListTools<T>
  buckets: readonly Bucket<T>[]
  scroller: HTMLElement | null
}

export const delay = (index: number) => ({ '--index': Math.min(index, 10) }) as CSSProperties
const Head = ({ label, count }: { label: string; count: number }) => (
  <h2 className={styles.groupHead}>
    {label || 'Ungrouped'} <span>{count}</span>
  </h2>
)

/** Around and below the picture of a card. */
export const FRAME = 12
const LINE = 16

const CardMeta = <T,>({ config, item }: { config: IndexViewConfig<T>; item: T }) => (
  <p className={join(styles.meta, config.longMeta && styles.twoLines)}>{config.metaLine(item)}</p>
)

export function Gallery<T>({ tools, buckets, scroller, columns, cardWidth }: ModeProps<T> & { columns: number; cardWidth: number }) {
  const { config, isSelecting } = tools
  const isGrouped = buckets.some(({ label }) => label)
  const rows = buckets.flatMap(({ id, label, items }): VirtualRow[] => {
    const lines = Array.from({ length: Math.ceil(items.length / columns) }, (_, line) => items.slice(line * columns, (line + 1) * columns))
    return [
      ...(isGrouped ? [{ key: `head ${id}`, height: 32, draw: () => <Head label={label} count={items.length} /> }] : []),
      ...lines.map((line, row) => ({
        key: `${id} ${line.map(config.idOf).join()}`,
        height: 212 + (config.longMeta ? LINE : 0),
        draw: () => (
          <div className={styles.cards} style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
            {line.map((item, column) => (
              <article
                key={config.idOf(item)}
                className={join(styles.card, tools.selected.has(config.idOf(item)) && styles.chosen)}
                style={delay(row * columns + column)}
                onContextMenu={menuOn(config, item)}
                {...dragProps(tools, item)}
              >
                <div className={styles.thumb}>{config.thumb(item, { width: cardWidth - FRAME, height: 144 })}</div>
                <SelectionMark tools={tools} item={item} />
                <ItemTitle tools={tools} item={item} />
                <CardMeta config={config} item={item} />
                {!isSelecting && <QuickActions config={config} item={item} />}
              </article>
            ))}
          </div>
        ),
      })),
    ]
  })
  return <VirtualRows rows={rows} scroller={scroller} gap={12} />
}

export function List<T>({ tools, buckets, scroller }: ModeProps<T>) {
  const { config, canReorder } = tools
  const isGrouped = buckets.some(({ label }) => label)
  const rows = buckets.flatMap(({ id, label, items }): VirtualRow[] => [
    ...(isGrouped ? [{ key: `head ${id}`, height: 32, draw: () => <Head label={label} count={items.length} /> }] : []),
    ...items.map((item, index) => ({
      key: config.idOf(item),
      height: 48,
      draw: () => (
        <article
          className={join(styles.row, tools.selected.has(config.idOf(item)) && styles.chosen)}
          style={delay(index)}
          onContextMenu={menuOn(config, item)}
          {...dragProps(tools, item)}
        >
          <SelectionMark tools={tools} item={item} />
          {canReorder && <SymbolIcon name="drag_indicator" size={16} className={styles.grip} />}
          <span className={styles.small}>{config.smallIcon(item)}</span>
          <ItemTitle tools={tools} item={item} />
          <p className={styles.meta}>{config.metaLine(item)}</p>
          <QuickActions config={config} item={item} />
        </article>
      ),
    })),
  ])
  return (
    <div className={styles.paper}>
      <VirtualRows rows={rows} scroller={scroller} />
    </div>
  )
}

type TableLine<T> = { head: Bucket<T>; item?: never } | { head?: never; item: T }

export function ItemTable<T>({ tools, buckets, scroller }: ModeProps<T>) {
  const { config } = tools
  const lines = buckets.flatMap((bucket): TableLine<T>[] => [
    ...(bucket.label ? [{ head: bucket }] : []),
    ...bucket.items.map((item) => ({ item })),
  ])
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller,
    estimateSize: () => 37,
    overscan: 12,
  })
  const drawn = virtualizer.getVirtualItems()
  const before = drawn[0]?.start ?? 0
  const after = virtualizer.getTotalSize() - (drawn.at(-1)?.end ?? 0)
  return (
    <div className={styles.paper}>
      <Table className={styles.table}>
        <thead>
          <tr>
            <th className={styles.nameColumn}>Name</th>
            {config.columns.map(({ key, label, align }) => (
              <th key={key} className={align && figures}>
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {before > 0 && <tr style={{ height: before }} />}
          {drawn.map(({ index }) => {
            const { head, item } = lines[index] ?? {}
            if (head) {
              return (
                <tr key={`head ${head.id}`}>
                  <th colSpan={config.columns.length + 1} scope="rowgroup">
                    {head.label} · {head.items.length}
                  </th>
                </tr>
              )
            }
            if (item === undefined) return null
            const id = config.idOf(item)
            return (
              // The title in the row is a button that does the same.
              <tr
                key={id}
                className={join(styles.line, tools.selected.has(id) && styles.chosen)}
                onClick={(event) => (event.target as Element).closest('button') || openItem(tools, item)}
                onContextMenu={menuOn(config, item)}
              >
                <td>
                  <span className={styles.nameCell}>
                    <SelectionMark tools={tools} item={item} />
                    <span className={styles.small}>{config.smallIcon(item)}</span>
                    <ItemTitle tools={tools} item={item} />
                  </span>
                </td>
                {config.columns.map(({ key, align, render }) => (
                  <td key={key} className={align && figures}>
                    {render(item)}
                  </td>
                ))}
              </tr>
            )
          })}
          {after > 0 && <tr style={{ height: after }} />}
        </tbody>
      </Table>
    </div>
  )
}

export const Board = <T,>({ tools, buckets }: Omit<ModeProps<T>, 'scroller'>) => (
  <div className={styles.board}>
    {buckets.map((bucket) => (
      <Column key={bucket.id} tools={tools} bucket={bucket} />
    ))}
  </div>
)

function Column<T>({ tools, bucket: { label, items } }: { tools: ListTools<T>; bucket: Bucket<T> }) {
  const { config } = tools
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const rows = items.map((item) => ({
    key: config.idOf(item),
    height: 174 + (config.longMeta ? LINE : 0),
    draw: () => (
      <article className={styles.card} onContextMenu={menuOn(config, item)}>
        <div className={styles.thumb}>{config.thumb(item, { width: 264 - FRAME, height: 104 })}</div>
        <ItemTitle tools={tools} item={item} />
        <CardMeta config={config} item={item} />
      </article>
    ),
  }))
  return (
    <section className={styles.column}>
      <Head label={label} count={items.length} />
      <div ref={setScroller}>
        <VirtualRows rows={rows} scroller={scroller} gap={8} />
      </div>
    </section>
  )
}

export function Timeline<T>({ tools, buckets, scroller }: ModeProps<T>) {
  const { config } = tools
  const rows = buckets.flatMap(({ id, label, items }): VirtualRow[] => [
    { key: `head ${id}`, height: 40, draw: () => <Head label={label} count={items.length} /> },
    ...items.map((item) => ({
      key: config.idOf(item),
      height: 48,
      draw: () => (
        <article className={styles.row} onContextMenu={menuOn(config, item)}>
          <span className={styles.small}>{config.smallIcon(item)}</span>
          <ItemTitle tools={tools} item={item} />
          <p className={styles.meta}>{config.metaLine(item)}</p>
        </article>
      ),
    })),
  ])
  return (
    <div className={styles.timeline}>
      <VirtualRows rows={rows} scroller={scroller} />
    </div>
  )
}
