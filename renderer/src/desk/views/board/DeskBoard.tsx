// The widgets of a desk as cards in columns.
import { type MouseEvent, type PointerEvent, useEffect, useMemo, useRef, useState } from 'react'
import { newId } from '../../../../../shared/newId.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { openSettings } from '../../../lib/catalogue/settingsSections.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { EmptyState } from '../../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { join } from '../../../lib/kit/join.ts'
import { toStyleLength } from '../../../lib/kit/place.ts'
import { openMenu } from '../../../lib/menu/openMenu.ts'
import { useDeskViewer } from '../../../lib/stores/deskViewer.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { followPointer } from '../../canvas/followPointer.ts'
import { DRAG_THRESHOLD } from '../../constants.ts'
import { NameField } from '../../frame/FrameControls.tsx'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { guardArrangeDrag } from '../../menus/arrangeGate.ts'
import { BoardCards } from './BoardCards.tsx'
import { type BoardConfig, changeBoard, GROUPINGS, loadBoard, previewBoard, useBoardStore } from './boardConfig.ts'
import styles from './DeskBoard.module.css'
import { type BoardColumn, COLUMN_WIDTHS, groupBoardColumns } from './groupBoard.ts'
import { canMoveCards, moveCard } from './moveCard.ts'
import { useTopics } from './topics.ts'
import { useCardDrag } from './useCardDrag.ts'

export function DeskBoard({ taskId, widgets }: { taskId: string; widgets: readonly Widget[] }) {
  const config = useBoardStore((state) => (state.deskId === taskId ? state.config : null))
  const failed = useBoardStore((state) => state.deskId === taskId && state.failed)
  const viewer = useDeskViewer()
  useEffect(() => void loadBoard(taskId, viewer), [taskId, viewer])
  return (
    <section className={styles.view} data-desk-view-host data-desk-view="columns" aria-label="Columns of this desk">
      {config && <Board widgets={widgets} config={config} />}
      {failed && (
        <EmptyState
          icon="warning"
          title="The columns could not be read"
          action={<Button onClick={() => void loadBoard(taskId)}>Try again</Button>}
        >
          They are kept as they were, and so is everything on the desk.
        </EmptyState>
      )}
    </section>
  )
}

function Board({ widgets, config }: { widgets: readonly Widget[]; config: BoardConfig }) {
  const { groupBy } = config
  const links = useWidgetLinkStore((state) => state.links)
  const topics = useTopics(widgets, groupBy === 'topic')
  const columns = useMemo(
    () => groupBoardColumns(widgets, config, { links, topicByWidget: topics.map }),
    [widgets, config, links, topics.map],
  )
  const board = useRef<HTMLDivElement>(null)
  const current = useRef(columns)
  current.current = columns
  const isFree = groupBy === 'freeform'
  const canMove = canMoveCards(groupBy)
  const move = (card: Widget, columnId: string, beforeId?: string | null) => {
    const column = current.current.find(({ id }) => id === columnId)
    if (column) moveCard(card, column, config, beforeId).catch(tellNotSaved)
  }
  const { drag, startDrag } = useCardDrag(board, move)
  /** The new column whose name is being typed: stored from the first pause on, and shown once it has its name. */
  const [naming, setNaming] = useState<string | null>(null)
  const count = columns.reduce((sum, { items }) => sum + items.length, 0)
  return (
    <>
      <header className={styles.header}>
        <SymbolIcon name="view_column" size={18} />
        <h2>Columns</h2>
        <span>
          {count} {count === 1 ? 'object' : 'objects'}
        </span>
        <GroupPicker value={groupBy} />
      </header>
      {groupBy === 'topic' && <TopicState {...topics} />}
      <div ref={board} className={styles.board}>
        {columns
          .filter(({ id }) => id !== naming)
          .map((column) => (
            <Column
              key={column.id}
              column={column}
              config={config}
              isTarget={drag?.columnId === column.id}
              onCardPress={canMove ? startDrag : undefined}
              moveTo={(card) =>
                canMove
                  ? columns
                      .filter(({ id }) => id !== column.id)
                      .map(({ id, title, swatch }) => ({ title: swatch ?? title, onMove: () => move(card, id) }))
                  : []
              }
            />
          ))}
        {isFree && <AddColumn config={config} naming={naming} onNaming={setNaming} />}
        {!count && <p className={styles.empty}>This desk has no objects yet. Add one on the canvas and it shows up here.</p>}
      </div>
      {drag && (
        <div className={styles.ghost} style={{ translate: `${toStyleLength(drag.x)}px ${toStyleLength(drag.y)}px` }}>
          {drag.title}
        </div>
      )}
    </>
  )
}

function GroupPicker({ value }: { value: BoardConfig['groupBy'] }) {
  const entry = GROUPINGS.find((grouping) => grouping.value === value)
  const choose = ({ currentTarget }: MouseEvent) =>
    openMenu(
      currentTarget,
      GROUPINGS.map(({ value: own, label, icon }) => ({
        label,
        icon,
        checked: own === value,
        onClick: () => own !== value && changeBoard('Group the board', { groupBy: own }).catch(tellNotSaved),
      })),
      { label: 'Group by' },
    )
  return (
    <Button tone="plain" icon={entry?.icon} iconEnd="expand_more" aria-haspopup="menu" data-testid="board-group-by" onClick={choose}>
      By {entry?.label.toLowerCase()}
    </Button>
  )
}

function TopicState({ loading, error, needsKey, again }: ReturnType<typeof useTopics>) {
  if (loading) {
    return (
      <p className={styles.state} role="status">
        <SymbolIcon name="auto_awesome" size={16} /> Reading the cards…
      </p>
    )
  }
  if (!error) return null
  return (
    <p className={styles.state} role="alert">
      <SymbolIcon name="info" size={16} /> {error}
      {needsKey ? (
        <Button small onClick={() => openSettings('ai')}>
          Open AI settings
        </Button>
      ) : (
        <Button small onClick={again}>
          Try again
        </Button>
      )}
    </p>
  )
}

interface ColumnProps {
  column: BoardColumn
  config: BoardConfig
  isTarget: boolean
  onCardPress?: (event: PointerEvent, card: Widget) => void
  moveTo: (card: Widget) => readonly { title: string; onMove: () => unknown }[]
}

/** The columns with this one where the pointer is among them. */
function columnsWith(config: BoardConfig, id: string, x: number, header: Element): BoardConfig['columns'] {
  const own = config.columns.find((column) => column.id === id)
  const others = config.columns.filter((column) => column !== own)
  const middleOf = (column: { id: string }) => {
    const box = header
      .closest('[data-desk-view-host]')
      ?.querySelector(`[data-column-id="${CSS.escape(column.id)}"]`)
      ?.getBoundingClientRect()
    return box ? box.left + box.width / 2 : 0
  }
  const at = others.filter((column) => middleOf(column) < x).length
  return own ? [...others.slice(0, at), own, ...others.slice(at)] : config.columns
}

function Column({ column, config, isTarget, onCardPress, moveTo }: ColumnProps) {
  const { id, title, items, width, swatch } = column
  const isFree = config.groupBy === 'freeform'
  const [renaming, setRenaming] = useState(false)
  const resize = (press: PointerEvent) => {
    if (press.button !== 0 || guardArrangeDrag(press.nativeEvent, 'resize')) return
    press.preventDefault()
    const widthAt = (event: globalThis.PointerEvent) =>
      Math.max(COLUMN_WIDTHS.least, Math.min(COLUMN_WIDTHS.most, Math.round(width + toStyleLength(event.clientX - press.clientX))))
    const widths = (event: globalThis.PointerEvent) => ({ ...config.widths, [id]: widthAt(event) })
    followPointer(press.nativeEvent, press.currentTarget, {
      move: (event) => previewBoard({ ...config, widths: widths(event) }),
      end: (event) => void changeBoard('Resize column', { widths: widths(event) }, config).catch(tellNotSaved),
      cancel: () => previewBoard(config),
    })
  }
  const rename = (name: string) => {
    if (!name || name === title) return
    const columns = config.columns.map((one) => (one.id === id ? { ...one, title: name } : one))
    return changeBoard('Rename column', { columns }).catch(tellNotSaved)
  }
  const openColumnMenu = (event: MouseEvent) => {
    if (!isFree) return
    event.preventDefault()
    const at = config.columns.findIndex((one) => one.id === id)
    const put = (to: number) => {
      const columns = config.columns.filter((one) => one.id !== id)
      const own = config.columns[at]
      if (own) columns.splice(to, 0, own)
      return changeBoard('Move column', { columns }).catch(tellNotSaved)
    }
    openMenu(event, [
      { label: 'Rename', icon: 'edit', onClick: () => setRenaming(true) },
      { label: 'Move left', icon: 'arrow_back', disabled: at <= 0, onClick: () => put(at - 1) },
      { label: 'Move right', icon: 'arrow_forward', disabled: at === config.columns.length - 1, onClick: () => put(at + 1) },
      { separator: true },
      {
        label: 'Remove column',
        icon: 'close',
        disabled: config.columns.length < 2,
        hint: config.columns.length < 2 ? 'The last one stays' : 'Its cards move to the first column',
        onClick: () => changeBoard('Remove column', { columns: config.columns.filter((one) => one.id !== id) }).catch(tellNotSaved),
      },
    ])
  }
  const carry = (press: PointerEvent) => {
    if (!isFree || renaming || press.button !== 0 || (press.target as Element).closest('button, input')) return
    if (guardArrangeDrag(press.nativeEvent, 'hide')) return
    const header = press.currentTarget
    const order = (event: globalThis.PointerEvent) => columnsWith(config, id, event.clientX, header)
    followPointer(press.nativeEvent, header, {
      move: (event) => Math.abs(event.clientX - press.clientX) > DRAG_THRESHOLD && previewBoard({ ...config, columns: order(event) }),
      end: (event) => {
        const columns = order(event)
        const isMoved = columns.some((column, at) => column !== config.columns[at])
        if (isMoved) changeBoard('Move column', { columns }, config).catch(tellNotSaved)
        else previewBoard(config)
      },
      cancel: () => previewBoard(config),
    })
  }
  return (
    <section className={join(styles.column, isTarget && styles.target)} style={{ width }} data-column-id={id} aria-label={title}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button beside the title opens the same menu */}
      <header
        className={join(isFree && styles.movable)}
        onContextMenu={openColumnMenu}
        onDoubleClick={() => isFree && setRenaming(true)}
        onPointerDown={carry}
      >
        {swatch && <i className={styles.swatch} style={{ background: swatch }} />}
        {renaming ? (
          <NameField start={title} placeholder="Column" onSave={rename} onDone={() => setRenaming(false)} />
        ) : (
          <h3>{title || 'Untitled'}</h3>
        )}
        <span>{items.length}</span>
        {isFree && <IconButton small icon="more_horiz" label={`Column ${title}`} aria-haspopup="menu" onClick={openColumnMenu} />}
      </header>
      <BoardCards items={items} onCardPress={onCardPress} moveTo={moveTo} />
      <i className={styles.edge} onPointerDown={resize} />
    </section>
  )
}

interface AddColumnProps {
  config: BoardConfig
  naming: string | null
  onNaming: (id: string | null) => void
}

function AddColumn({ config, naming, onNaming }: AddColumnProps) {
  const save = (title: string) => {
    if (naming === null) return
    const others = config.columns.filter(({ id }) => id !== naming)
    if (!title && others.length === config.columns.length) return
    return changeBoard('Add column', { columns: title ? [...others, { id: naming, title }] : others }).catch(tellNotSaved)
  }
  return (
    <div className={styles.add}>
      {naming ? (
        <NameField key={naming} start="" placeholder="Name of the column" onSave={save} onDone={() => onNaming(null)} />
      ) : (
        <Button tone="plain" icon="add" onClick={() => onNaming(newId())}>
          Add column
        </Button>
      )}
    </div>
  )
}
