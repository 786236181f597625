// One plan: its seven views, the selected task beside them, and what can be done with the whole.
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { isDone, type ProjectPlan } from '../../../shared/plans/types.ts'
import { formatDayOfWeek } from '../lib/dates.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Skeleton } from '../lib/kit/Skeleton.tsx'
import { Tabs } from '../lib/kit/Tabs.tsx'
import { openMenu } from '../lib/menu/openMenu.ts'
import { NameField } from '../lib/NameField.tsx'
import { askForName } from '../lib/prompt/prompts.ts'
import { takeJustMade } from '../lib/stores/madeHere.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useToday } from '../lib/useToday.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { AddTask } from './AddTask.tsx'
import { GanttView } from './gantt/GanttView.tsx'
import { PlanBoardView } from './PlanBoardView.tsx'
import { PlanCalendarSettings } from './PlanCalendarSettings.tsx'
import { PlanCalendarView } from './PlanCalendarView.tsx'
import styles from './PlanDetail.module.css'
import { PlanFilesView } from './PlanFilesView.tsx'
import { PlanGridView } from './PlanGridView.tsx'
import { PlanOverview } from './PlanOverview.tsx'
import { PlanWorkloadView } from './PlanWorkloadView.tsx'
import { exportPlan, levelWorkload, removeNode, renameTask, reschedule, saveBaseline, setTaskStatus } from './planActions.ts'
import { lateTasks, type PlanViewProps } from './planFacts.ts'
import { openPlan, reloadPlan, usePlanStore } from './planStore.ts'
import { TaskInspector } from './TaskInspector.tsx'

const VIEWS = [
  { value: 'gantt', label: 'Gantt' },
  { value: 'board', label: 'Board' },
  { value: 'grid', label: 'Grid' },
  { value: 'calendar', label: 'Calendar' },
  { value: 'workload', label: 'Workload' },
  { value: 'overview', label: 'Overview' },
  { value: 'files', label: 'Files' },
] as const
type ViewName = (typeof VIEWS)[number]['value']

const back = () => useViewStore.getState().goProjects()

function PlanView({ name, ...props }: PlanViewProps & { name: ViewName }): ReactNode {
  const { plan } = props
  if (name === 'files') return <PlanFilesView planId={plan.projectId} />
  if (name === 'overview') return <PlanOverview {...props} />
  if (!plan.tasks.length) {
    return (
      <EmptyState className={styles.empty} icon="account_tree" title="What is the first thing to do?">
        Write it into the line above, one task after the other. Then link them and move their bars.
      </EmptyState>
    )
  }
  if (name === 'board') return <PlanBoardView {...props} onStatus={setTaskStatus} />
  if (name === 'grid') return <PlanGridView {...props} />
  if (name === 'calendar') return <PlanCalendarView {...props} />
  if (name === 'workload') return <PlanWorkloadView {...props} />
  return <GanttView {...props} />
}

function Head({ plan }: { plan: ProjectPlan }) {
  const more = useRef<HTMLButtonElement>(null)
  const [showsDays, setShowsDays] = useState(false)
  const [isNaming, setNaming] = useState(() => takeJustMade(plan.projectId))
  const [isLeft, setLeft] = useState(false)
  const { projectId: id, title, tasks } = plan
  const rename = async () => {
    const next = await askForName('Rename plan', title)
    if (next?.trim()) await renameTask(id, next.trim())
  }
  const noTasks = tasks.length ? {} : { disabled: true, hint: 'Add a task first' }
  const openMore = () => {
    if (!more.current) return
    openMenu(more.current, [
      { label: 'Rename', icon: 'edit', onClick: rename },
      { label: 'Open desk', icon: 'desk', onClick: () => useViewStore.getState().goTask(id) },
      { separator: true },
      { label: 'Reschedule after delays', icon: 'update', onClick: reschedule, ...noTasks },
      { label: 'Level workload', icon: 'balance', onClick: levelWorkload, ...noTasks },
      { label: 'Working days…', icon: 'event_available', onClick: () => setShowsDays(true) },
      { separator: true },
      { label: 'Save baseline', icon: 'bookmark', onClick: () => saveBaseline(id), ...noTasks },
      { label: 'Export to Microsoft Project…', icon: 'download', onClick: () => exportPlan(id) },
      { separator: true },
      { label: 'Move to Trash', icon: 'delete', danger: true, onClick: async () => (await removeNode(id)) && back() },
    ])
  }
  return (
    <header className={styles.head}>
      <IconButton icon="arrow_back" label="All plans" onClick={back} />
      <div className={styles.words}>
        <h1>
          {isNaming ? (
            <NameField
              className="zv-field"
              aria-label="Name of the plan"
              start={title}
              onSave={(name) => (name ? renameTask(id, name) : false)}
              onDone={(_, isByKey) => {
                setNaming(false)
                setLeft(!isByKey)
              }}
            />
          ) : (
            <button type="button" data-tip="Rename" onClick={rename}>
              {title || 'Untitled'}
            </button>
          )}
        </h1>
        {tasks.length > 0 && (
          <p>
            Finishes {formatDayOfWeek(plan.lastDayMs)} · {tasks.filter(isDone).length} of {tasks.length} done
          </p>
        )}
      </div>
      {plan.hasCycle && <Chip tone="bad">Cycle</Chip>}
      {/* Pressed while the plan is being named, its button must not be drawn anew under the press. */}
      <AddTask key={`${id} ${isNaming || isLeft}`} planId={id} isFirst={!tasks.length && !isNaming && !isLeft} />
      <IconButton ref={more} icon="more_horiz" label="More" onClick={openMore} />
      {showsDays && <PlanCalendarSettings planId={id} anchor={more} onClose={() => setShowsDays(false)} />}
    </header>
  )
}

export function PlanDetail({ planId }: { planId: string }) {
  const { plan, error } = usePlanStore()
  const [name, setName] = useState<ViewName>('gantt')
  const [selectedId, setSelected] = useState<string | null>(null)
  const isGone = useNodeStore(({ loaded, nodes }) => loaded && !nodes.some(({ id }) => id === planId))

  useEffect(() => openPlan(planId), [planId])
  // A date, title or status that changes anywhere, also by Undo, may move the whole plan.
  useEffect(
    () =>
      useNodeStore.subscribe((state, before) => {
        if (state.nodes !== before.nodes) void reloadPlan()
      }),
    [],
  )
  const critical = useMemo(() => new Set(plan?.criticalPath), [plan])
  const today = useToday()
  const late = useMemo(() => (plan ? lateTasks(plan, today) : new Set<string>()), [plan, today])
  const selected = plan?.tasks.find(({ id }) => id === selectedId)

  if (isGone) {
    return (
      <EmptyState
        className={styles.empty}
        icon="account_tree"
        title="This plan is no longer here"
        action={<Button onClick={back}>All plans</Button>}
      >
        If it was deleted, it lies in the Trash.
      </EmptyState>
    )
  }
  if (!plan || plan.projectId !== planId) {
    return error ? (
      <EmptyState
        className={styles.empty}
        icon="error"
        title="The plan could not be loaded"
        action={<Button onClick={reloadPlan}>Try again</Button>}
      >
        {error}
      </EmptyState>
    ) : (
      <Skeleton className={styles.loading} lines={6} />
    )
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape closes what a click has opened
    <div
      className={styles.page}
      onKeyDown={(event) => {
        if (event.key === 'Escape' && !event.defaultPrevented) setSelected(null)
      }}
    >
      <Head plan={plan} />
      {error && (
        <p className={styles.error} role="alert">
          The plan could not be brought up to date: {error}
        </p>
      )}
      <Tabs label="Views" value={name} options={VIEWS} onChange={setName} className={styles.tabs} />
      <h2 className="visually-hidden">{VIEWS.find(({ value }) => value === name)?.label}</h2>
      <div className={styles.view}>
        <PlanView name={name} plan={plan} selectedId={selected?.id ?? null} onSelect={setSelected} critical={critical} late={late} />
        {selected && name !== 'files' && <TaskInspector key={selected.id} task={selected} plan={plan} onClose={() => setSelected(null)} />}
      </div>
    </div>
  )
}
