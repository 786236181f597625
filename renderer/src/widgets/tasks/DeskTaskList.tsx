// The tasks of the desk, as one list to work through.
import { type CSSProperties, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { FocusItemList } from '../../focusLists/index.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { mergeFields } from '../kit/mergeEdits.ts'
import { useDraft } from '../kit/useDraft.ts'
import { AddTask } from './AddTask.tsx'
import { DeskListOptions } from './DeskListOptions.tsx'
import {
  changeDeskList,
  countSnoozed,
  type DeskListSettings,
  groupTasks,
  readDeskList,
  selectCaptured,
  selectDeskTasks,
  subtasksByTask,
} from './deskTasks.ts'
import { ListOptionsBar, ListOptionsButton } from './ListOptions.tsx'
import { predecessorOf } from './planning.ts'
import { TaskDetailEditor } from './TaskDetailEditor.tsx'
import { TaskDetails } from './TaskDetails.tsx'
import { TaskOpenChoiceDialog } from './TaskOpenChoiceDialog.tsx'
import { TaskRow } from './TaskRow.tsx'
import styles from './TaskRows.module.css'
import { TaskTable } from './TaskTable.tsx'
import { addTask, addTaskLines, patchTask } from './taskActions.ts'
import { useGivenItems } from './useGivenItems.ts'
import { useHeldRows } from './useHeldRows.ts'
import { useMinute } from './useMinute.ts'

const FORM = { read: (content: string) => content, write: (content: string) => content, merge: mergeFields, delay: 0 }
/** More rows than anybody works through; the rest comes when it is asked for. */
const PAGE = 100

export function DeskTaskList({ widget, inline }: WidgetBodyProps) {
  const [content, setContent] = useDraft(widget, FORM)
  const settings = useMemo(() => readDeskList(content), [content])
  // Nobody else on a shared desk closes the details in which one writes.
  const [opened, setOpened] = useState(settings.expanded)
  const { editable } = usePresentation()
  const nodes = useNodeStore((state) => state.nodes)
  const { items, loaded, refresh } = useWorkItemStore()
  const now = useMinute()
  const [asked, setAsked] = useState<Node | null>(null)
  const [most, setMost] = useState(PAGE)
  const desk = nodes.find(({ id }) => id === widget.taskId)
  const deskId = desk?.id ?? null
  // What one has captured stays one's own on a desk shared with people. In an organisation it belongs to all.
  const isOwnOnly = !!desk?.sharedRootId && isPersonalOrg(desk.orgId)

  useEffect(() => {
    if (!loaded) void refresh()
  }, [loaded, refresh])

  const wanted = useMemo(() => selectDeskTasks({ nodes, items, deskId, settings, now }), [nodes, items, deskId, settings, now])
  const held = useHeldRows(useMemo(() => wanted.map(({ task }) => task.id), [wanted]))
  const rows = useMemo(() => {
    if (!held.isHeld) return wanted
    const all = selectDeskTasks({ nodes, items, deskId, settings: { ...settings, filter: 'all' }, now })
    return held.ids.flatMap((id) => all.find(({ task }) => task.id === id) ?? [])
  }, [held.isHeld, held.ids, wanted, nodes, items, deskId, settings, now])
  const shown = useMemo(() => rows.slice(0, most), [rows, most])
  const given = useGivenItems(desk && !isPersonalOrg(desk.orgId) ? desk.id : null)
  const captured = useMemo(() => {
    const own = new Set(items.map(({ id }) => id))
    return selectCaptured({ items: [...items, ...given.filter(({ id }) => !own.has(id))], deskId, settings, now })
  }, [items, given, deskId, settings, now])
  const snoozed = useMemo(() => countSnoozed({ nodes, items, deskId, settings, now }), [nodes, items, deskId, settings, now])
  const groups = useMemo(() => groupTasks(shown, settings.group, now), [shown, settings.group, now])
  const tasks = useMemo(() => shown.map(({ task }) => task), [shown])
  const subtasks = useMemo(() => subtasksByTask(nodes), [nodes])
  const counts = useWidgetCounts(tasks)

  const { release, tick } = held
  const latestTick = useRef(tick)
  latestTick.current = tick
  const onTick = useCallback<typeof tick>((id, run) => latestTick.current(id, run), [])
  const set = (part: Partial<DeskListSettings>) => {
    release()
    setContent((before) => changeDeskList(before, part))
  }
  const toggle = useCallback(
    ({ id }: Node) => {
      const expanded = opened.includes(id) ? opened.filter((one) => one !== id) : [...opened, id]
      setOpened(expanded)
      setContent((before) => changeDeskList(before, { expanded }))
    },
    [opened, setContent],
  )
  const openTask = useCallback((task: Node) => (counts[task.id] ? setAsked(task) : toggle(task)), [counts, toggle])

  const options = (
    <DeskListOptions settings={settings} onChange={set} isOnDesk={deskId !== null} hasOwn={rows.length > 0 || !captured.length} />
  )
  const inDesk = deskId !== null && settings.scope === 'desk'
  const isTable = settings.view === 'table' && rows.length > 0
  const details = (row: (typeof rows)[number]) =>
    opened.includes(row.task.id) && (
      <TaskDetails row={row} hasDesk={!!counts[row.task.id]}>
        <TaskDetailEditor
          task={row.task}
          siblings={tasks}
          subtasks={subtasks.get(row.task.id) ?? []}
          onPatch={patchTask}
          onAddSubtask={addTask}
          onOpenTask={openDeskById}
        />
      </TaskDetails>
    )
  return (
    <WidgetBodyFrame
      widget={widget}
      label="Tasks"
      inline={inline}
      className={styles.body}
      aside={editable && <ListOptionsButton>{options}</ListOptionsButton>}
    >
      {inline && editable && <ListOptionsBar>{options}</ListOptionsBar>}
      {isTable && (
        <>
          <TaskTable
            tasks={tasks}
            nodes={nodes}
            subtasks={subtasks}
            opened={opened}
            onPatch={patchTask}
            onOpen={(id) => {
              const task = tasks.find((one) => one.id === id)
              if (task) toggle(task)
            }}
          />
          {shown.map(
            (row) =>
              opened.includes(row.task.id) && (
                <section key={row.task.id} className={styles.below}>
                  <h3>{row.task.title || 'Untitled'}</h3>
                  {details(row)}
                </section>
              ),
          )}
        </>
      )}
      {!isTable &&
        groups.map(({ key, label, icon, colour, rows: own }) => (
          <section key={key} aria-label={label ?? undefined} {...held.area}>
            {label && (
              <h3 className={join(styles.heading, colour && 'tinted')} style={colour ? ({ '--tint': colour } as CSSProperties) : undefined}>
                {icon && <SymbolIcon name={icon} size={14} />}
                <span>{label}</span>
                {own.length}
              </h3>
            )}
            {own.map((row) => (
              <div key={row.task.id}>
                <TaskRow
                  row={row}
                  now={now}
                  subtasks={subtasks.get(row.task.id) ?? NONE}
                  predecessor={predecessorOf(row.task, nodes)}
                  isOpen={opened.includes(row.task.id)}
                  hidesQueue={settings.group === 'queue'}
                  onTitle={openTask}
                  onToggle={toggle}
                  onTick={onTick}
                />
                {details(row)}
              </div>
            ))}
          </section>
        ))}
      {rows.length > shown.length && (
        <button type="button" className={styles.more} onClick={() => setMost(most + PAGE)}>
          Show {Math.min(PAGE, rows.length - shown.length)} more
        </button>
      )}
      {captured.length > 0 && (
        <section aria-label="Captured" className={styles.captured}>
          {(rows.length > 0 || isOwnOnly) && (
            <h3 className={styles.heading}>
              <span>{isOwnOnly ? 'Captured (only you see this)' : 'Captured'}</span>
              {captured.length}
            </h3>
          )}
          <FocusItemList dense onDesk items={captured.slice(0, most)} now={now} />
        </section>
      )}
      {!rows.length && !captured.length && (
        <p className={styles.empty}>
          <span>{settings.filter === 'done' ? 'Nothing finished yet' : 'Nothing outstanding'}</span>
          {inDesk && <small>Tasks filed under this desk appear here.</small>}
        </p>
      )}
      {snoozed > 0 && (
        <button type="button" className={styles.more} disabled={!editable} data-tip="Show all tasks" onClick={() => set({ filter: 'all' })}>
          {snoozed} snoozed
        </button>
      )}
      {editable && deskId && (
        <AddTask
          placeholder="Add a task to this desk"
          isMain
          listId={deskId}
          onAdd={(title) => addTask(deskId, title)}
          onAddLines={(lines) => addTaskLines(deskId, lines)}
        />
      )}
      {asked && (
        <TaskOpenChoiceDialog
          task={asked}
          widgetCount={counts[asked.id] ?? 0}
          onOpenHere={() => {
            setAsked(null)
            if (!opened.includes(asked.id)) toggle(asked)
          }}
          onGoToDesk={() => {
            setAsked(null)
            openDeskById(asked.id)
          }}
          onClose={() => setAsked(null)}
        />
      )}
    </WidgetBodyFrame>
  )
}

const NONE: readonly Node[] = []

/** How much stands on the desk of each task. */
function useWidgetCounts(tasks: readonly Node[]): Readonly<Record<string, number>> {
  const [counts, setCounts] = useState<Record<string, number>>({})
  const ids = tasks.map(({ id }) => id).join(' ')
  useEffect(() => {
    if (!ids) return
    let isCurrent = true
    api.widgets.countsByTask(ids.split(' ')).then(
      (answer) => isCurrent && setCounts(answer),
      () => isCurrent && setCounts({}),
    )
    return () => {
      isCurrent = false
    }
  }, [ids])
  return counts
}
