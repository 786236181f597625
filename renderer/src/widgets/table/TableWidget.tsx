// One of the user's tables on a desk.
import {
  type ComponentType,
  type FocusEvent,
  lazy,
  type ReactNode,
  Suspense,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { filledRows } from '../../../../shared/cells/filledRows.ts'
import { counted } from '../../../../shared/counted.ts'
import type { Table, TableRow } from '../../../../shared/records/table.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { isBorrowed } from '../../lib/kit/focusBack.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { type ContextMenuItem, joinMenuGroups } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice, useNoticeStore, type WindowNotice } from '../../lib/notice/notices.ts'
import { insertRowsIntoTable, sayUnread } from '../../lib/pastePayload/tableImport.ts'
import { useTableAiWish } from '../../lib/services/tableAi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { type ChangeOptions, type TableEdit, useTableStore } from '../../lib/stores/tables.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { useIsInPane, usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { givenTitle } from '../../lib/widgetKinds.ts'
import { FieldOwnerContext } from '../fields/fieldProps.ts'
import { newPartId } from '../fields/options.tsx'
import { useTableInsertTarget } from '../kit/insertTargets.ts'
import { AiRows } from './AiRows.tsx'
import { addOption } from './columnEdits.ts'
import { arrangeRows, keepPlaces } from './filters/groups.ts'
import { Toolbar } from './filters/Toolbar.tsx'
import { Grid } from './Grid.tsx'
import type { RowActions } from './GridRow.tsx'
import { type GridFile, openGridFile } from './import/openGridFile.ts'
import { keepView } from './keepView.ts'
import { startTable } from './newTable.ts'
import styles from './table.module.css'
import type { TableView, TableViewConfig, TableViewProps } from './types.ts'
import { TYPED, useCalmView } from './useCalmView.ts'
import { SECOND_PRESS_MS, useKeptRows } from './useKeptRows.ts'
import { readViewConfig } from './viewConfig.ts'
import { VIEWS, viewChoices } from './viewNames.ts'

const OTHERS: Partial<Record<TableView, ComponentType<TableViewProps>>> = {
  list: lazy(() => import('./views/ListView.tsx')),
  card: lazy(() => import('./views/CardView.tsx')),
  kanban: lazy(() => import('./views/KanbanView.tsx')),
  calendar: lazy(() => import('./views/CalendarView.tsx')),
  gantt: lazy(() => import('./views/GanttView.tsx')),
}
const ImportDialog = lazy(async () => ({ default: (await import('./import/ImportDialog.tsx')).ImportDialog }))

/** The table of the widget: undefined while it loads, null when it is gone. A new widget gets one. */
function useTable(tableId: string, widgetId: string, deskId: string, editable: boolean): Table | null | undefined {
  const table = useTableStore(({ tables }) => tables[tableId])
  const [missing, setMissing] = useState('')
  const isKnown = !!table
  useEffect(() => {
    if (isKnown) return
    if (!tableId) {
      if (editable) startTable(widgetId, deskId)
      return
    }
    useTableStore
      .getState()
      .ensureTableLoaded(tableId)
      .then(
        (found) => found || setMissing(tableId),
        () => setMissing(tableId),
      )
  }, [tableId, widgetId, deskId, editable, isKnown])
  return table ?? (tableId && missing === tableId ? null : undefined)
}

function loadRows(tableId: string) {
  useTableStore
    .getState()
    .ensureRowsLoaded(tableId)
    .catch((error) => {
      console.error('[tables] rows could not be read', error)
      const action = { label: 'Try again', run: () => loadRows(tableId) }
      showNotice({ text: 'The rows of a table could not be read. They are still there.', icon: 'error', action })
    })
}

function useRows(tableId: string): readonly TableRow[] | undefined {
  const rows = useTableStore((state) => state.rows[tableId])
  const isKnown = !!rows
  useEffect(() => {
    if (tableId && !isKnown) loadRows(tableId)
  }, [tableId, isKnown])
  return rows
}

const FIRST = 60

/** What can be seen of a long table at once, until all of it has come. */
function useFirstRows(tableId: string, isNeeded: boolean): readonly TableRow[] | undefined {
  const [first, setFirst] = useState<{ tableId: string; rows: TableRow[] }>()
  useEffect(() => {
    if (!tableId || !isNeeded) return
    let isCurrent = true
    api.tables.listRows(tableId, FIRST).then(
      // A short table is there in the same moment.
      (rows) => isCurrent && rows.length === FIRST && setFirst({ tableId, rows }),
      () => {},
    )
    return () => {
      isCurrent = false
    }
  }, [tableId, isNeeded])
  return isNeeded && first?.tableId === tableId ? first.rows : undefined
}

/**
 * The rows as they were when somebody began to write in one: it must not leave, by the filter or to another group, under their hands. Nor do
 * they move under the press that ends the writing: a button would miss its click, and the second of two presses mean another row.
 */
function useRowsBefore(tableId: string, isNarrowed: boolean) {
  const [before, setBefore] = useState<readonly TableRow[] | null>(null)
  const isWriting = useRef(false)
  const isPressed = useRef(false)
  useEffect(() => {
    if (!isNarrowed) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const onPress = ({ type }: Event) => {
      clearTimeout(timer)
      isPressed.current = true
      if (type === 'pointerdown') return
      timer = setTimeout(() => {
        isPressed.current = false
        if (!isWriting.current) setBefore(null)
      }, SECOND_PRESS_MS)
    }
    const presses = ['pointerdown', 'pointerup', 'pointercancel']
    for (const type of presses) addEventListener(type, onPress, true)
    return () => {
      clearTimeout(timer)
      isPressed.current = false
      for (const type of presses) removeEventListener(type, onPress, true)
    }
  }, [isNarrowed])
  const note = (event: FocusEvent) => {
    isWriting.current = isNarrowed && event.type === 'focus' && event.target.matches(TYPED)
    if (!isWriting.current && (isPressed.current || !before)) return
    setBefore((isWriting.current && useTableStore.getState().rows[tableId]) || null)
  }
  return { before, note }
}

/** About words in cells: they are stored with the next change that is. Later they would be written over newer ones. */
let unsaved: WindowNotice | null = null

/** What could not be written stays on the screen, and is offered again. */
async function write(tableId: string, edit: TableEdit, label: string, options?: ChangeOptions): Promise<TableRow[]> {
  try {
    const { change, hasUnkept } = useTableStore.getState()
    const rows = await change(tableId, edit, label, options)
    if (unsaved && !hasUnkept()) useNoticeStore.getState().clear(unsaved)
    return rows
  } catch (error) {
    console.error('[tables] a change could not be saved', error)
    const notice: WindowNotice = {
      text: 'The table could not save your last change.',
      icon: 'error',
      action: { label: 'Try again', run: () => write(tableId, edit, label, options) },
    }
    unsaved = Object.keys(edit).every((part) => part === 'cells') ? notice : null
    showNotice(notice)
    return []
  }
}

/** Why pasted rows were not added, or null. */
async function insertRows(tableId: string, block: string[][], hasHeader: boolean): Promise<string | null> {
  try {
    const result = await insertRowsIntoTable(tableId, block, hasHeader)
    if (!result.ok) return result.reason
    if (result.unread.length) showNotice({ text: `${sayUnread(result.unread)}. Its place is left empty.`, icon: 'info' }, 8000)
    return null
  } catch (error) {
    console.error('[tables] pasted rows could not be saved', error)
    return 'The pasted rows could not be saved. They are still on the clipboard.'
  }
}

/** They keep their identity, so that no row is drawn again because of them. */
const actionsFor = (id: string, keep: (rowIds: readonly string[]) => void): RowActions => ({
  readCell: (rowId, columnId) => useTableStore.getState().rows[id]?.find((row) => row.id === rowId)?.cells[columnId],
  commitCell: (rowId, columnId, value, added) => {
    const table = useTableStore.getState().tables[id]
    const option = table && added ? addOption(table, columnId, added) : {}
    keep([rowId])
    void write(id, { ...option, cells: [{ id: rowId, cells: { [columnId]: value } }] }, 'Edit cell')
  },
  deleteRow: (rowId) => void write(id, { remove: [rowId] }, 'Delete row', { toast: true }),
})

function Gone({ taskId }: Pick<Widget, 'taskId'>) {
  const isShared = useNodeStore(({ nodes }) => !!nodes.find(({ id }) => id === taskId)?.sharedRootId)
  return (
    <p className={styles.gone}>
      {isShared
        ? 'This table is not on this computer. Whoever put it here may keep it to themselves: a table goes along with the desk it was made on.'
        : 'This table no longer exists. You can delete this work widget.'}
    </p>
  )
}

export default function TableWidget({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const isInPane = useIsInPane()
  const tableId = widget.content.trim()
  const table = useTable(tableId, widget.id, widget.taskId, editable)
  const { layout, follow } = useCalmView(widget.id, widget.layout)
  const config = useMemo(() => readViewConfig(layout), [layout])
  const view = config.view ?? 'grid'
  const isNarrowed = !!config.filter || !!config.group
  const isWhole = useTableStore((state) => !!state.rows[tableId])
  const first = useFirstRows(tableId, !isWhole && view === 'grid' && !isNarrowed)
  const rows = useRows(tableId) ?? first
  const shown = useRef(config)
  shown.current = config
  const setViewConfig = useCallback((next: TableViewConfig) => keepView(widget.id, () => shown.current, next), [widget.id])
  const [panel, setPanel] = useState<'tools' | 'assistant' | null>(null)
  const [file, setFile] = useState<GridFile | null>(null)
  const { before, note } = useRowsBefore(tableId, isNarrowed)
  const { kept, keep, keepAdded, isAdded, enter, choose, leave } = useKeptRows(tableId, config.filter)
  const area = {
    onFocus(event: FocusEvent) {
      follow(event)
      note(event)
      enter(event.target.closest<HTMLElement>('[data-row]')?.dataset.row)
    },
    onBlur(event: FocusEvent) {
      // A menu gives the keyboard back, and what was chosen in it is done here.
      if (isBorrowed(event)) return
      follow(event)
      note(event)
      leave(event.currentTarget)
    },
  }
  const insertTarget = useTableInsertTarget((...rows) => keepAdded(() => insertRows(tableId, ...rows)))
  const actions = useMemo(() => actionsFor(tableId, keep), [tableId, keep])
  const columns = table?.schema.columns
  const arranged = useMemo(() => {
    if (!columns || !rows) return null
    return before ? keepPlaces(columns, rows, config, before, kept) : arrangeRows(columns, rows, config, kept)
  }, [columns, rows, config, before, kept])

  const inGroups = useMemo(() => arranged?.groups?.flatMap((group) => group.rows), [arranged])
  const [shownCount = 0, totalCount = 0] = useMemo(
    () => [arranged?.rows ?? [], rows ?? []].map((some) => filledRows(some, columns ?? []).length),
    [arranged, rows, columns],
  )

  const wish = useTableAiWish((state) => (state.wish?.widgetId === widget.id ? state.wish : null))
  const [wished, setWished] = useState('')
  useEffect(() => {
    if (!wish) return
    setWished(wish.prompt)
    setPanel('assistant')
    useTableAiWish.setState({ wish: null })
  }, [wish])
  const toggle = (name: typeof panel) => setPanel((open) => (open === name ? null : name))
  const menu = (): ContextMenuItem[] =>
    joinMenuGroups([
      viewChoices(view, (name) => setViewConfig({ ...config, view: name })),
      [
        { label: 'Import a file…', icon: 'upload_file', onClick: async () => setFile(await openGridFile()) },
        { label: 'Suggest rows…', icon: 'auto_awesome', onClick: () => setPanel('assistant') },
      ],
    ])
  const hasToolbar = editable && (panel === 'tools' || isNarrowed)
  const aside = table && (
    <>
      {isWhole && totalCount > 0 && !hasToolbar && (
        <span className={styles.total} data-beside-name>
          {shownCount < totalCount ? `${shownCount} of ${totalCount}` : counted(totalCount, 'row')}
        </span>
      )}
      {editable && (
        <span className={styles.tools} data-no-drag>
          <IconButton
            small
            icon="filter_list"
            label="Filter and group"
            on={hasToolbar}
            disabled={isNarrowed}
            onClick={() => toggle('tools')}
          />
          <IconButton
            small
            icon={VIEWS[view].icon}
            label="View and more"
            aria-haspopup="menu"
            onClick={({ currentTarget }) => openMenu(currentTarget, menu(), { label: 'Table' })}
          />
        </span>
      )}
    </>
  )

  let body: ReactNode = <Skeleton />
  if (table === null) body = <Gone taskId={widget.taskId} />
  // It gets its table when somebody can write in it.
  else if (!tableId && !editable) body = <p className={styles.gone}>Nothing is in this table yet.</p>
  else if (table && rows && arranged) {
    const View = OTHERS[view]
    const save = (edit: TableEdit, label: string, options?: ChangeOptions) => {
      const change = () => write(table.id, edit, label, options)
      keep(edit.cells?.map(({ id }) => id) ?? [])
      return edit.create?.length ? keepAdded(change) : change()
    }
    body = (
      <div className={styles.table} inert={!editable || !isWhole} data-waking={!isWhole || undefined} {...area}>
        {inline && !isInPane && editable && <div className={styles.bar}>{aside}</div>}
        {hasToolbar && <Toolbar columns={table.schema.columns} {...{ config, setViewConfig, shownCount, totalCount }} />}
        {panel === 'assistant' && <AiRows key={wished} wished={wished} table={table} write={save} onClose={() => setPanel(null)} />}
        {file && (
          <Suspense>
            <ImportDialog {...{ table, rows, file }} onClose={() => setFile(null)} />
          </Suspense>
        )}
        {View ? (
          <Suspense fallback={<Skeleton />}>
            <View
              schema={table.schema}
              rows={inGroups ?? arranged.rows}
              groups={arranged.groups}
              {...{ config, setViewConfig }}
              {...actions}
              addRow={async (cells = {}) => (await save({ create: [cells] }, 'Add row'))[0]}
              addColumns={(more) => {
                const added = more.map((column) => ({ ...column, id: newPartId('c') }))
                return save({ schema: { columns: [...table.schema.columns, ...added] } }, added.length > 1 ? 'Add columns' : 'Add column')
              }}
            />
          </Suspense>
        ) : (
          <Grid
            {...{ table, arranged, config, setViewConfig, actions, editable }}
            isAdded={isAdded}
            onChooseRow={choose}
            allRows={rows}
            write={save}
            insertRows={async (block) => {
              const refusal = await keepAdded(() => insertRows(table.id, block, false))
              if (refusal) showNotice({ text: refusal, icon: 'info' }, 8000)
            }}
            canReorder={editable && !isNarrowed}
          />
        )}
      </div>
    )
  }
  return (
    <WidgetBodyFrame widget={widget} inline={inline} label={givenTitle(table?.title ?? '')} aside={aside} insertTarget={insertTarget} flush>
      <FieldOwnerContext value={widget.id}>{body}</FieldOwnerContext>
    </WidgetBodyFrame>
  )
}
