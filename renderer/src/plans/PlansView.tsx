// All plans with how far they have come. Opening one shows its views.
import { useCallback, useEffect, useState } from 'react'
import type { ProjectSummary } from '../../../shared/plans/types.ts'
import { api } from '../lib/api/index.ts'
import { formatDay } from '../lib/dates.ts'
import { typeIntoNext } from '../lib/earlyKeys.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { Progress } from '../lib/kit/Progress.tsx'
import { FindField, findWords } from '../lib/page/FindField.tsx'
import { MetricTile } from '../lib/page/MetricTile.tsx'
import { PageHeader } from '../lib/page/PageHeader.tsx'
import { noteMadeHere } from '../lib/stores/madeHere.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { usePendingIntentStore } from '../lib/stores/pendingIntents.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import styles from './PlansView.module.css'
import { messageOf } from './planStore.ts'

const EMPTY =
  'A plan shows up here, with its timeline, as soon as it has a task. Make a new one, or choose “Make this a plan” in the menu of a room.'

function PlanCard({ plan }: { plan: ProjectSummary }) {
  const goProject = useViewStore((state) => state.goProject)
  return (
    <button type="button" className={styles.card} onClick={() => goProject(plan.id)}>
      <span className={styles.title}>
        <b>{plan.title || 'Untitled'}</b>
        {plan.hasCycle && <Chip tone="bad">Cycle</Chip>}
        {plan.hasDrift && <Chip tone="warn">Drift</Chip>}
      </span>
      <span className={styles.figures}>
        <span>
          {plan.doneCount}/{plan.taskCount} done
        </span>
        <span>{plan.percentComplete}%</span>
      </span>
      <Progress label={`Progress of ${plan.title}`} value={plan.percentComplete && Math.max(0.03, plan.percentComplete / 100)} />
      <small>{plan.lastDayMs ? `Finishes ${formatDay(plan.lastDayMs)}` : ' '}</small>
    </button>
  )
}

function Figures({ plans }: { plans: readonly ProjectSummary[] }) {
  const sum = (key: 'doneCount' | 'taskCount' | 'percentComplete') => plans.reduce((total, plan) => total + plan[key], 0)
  const atRisk = plans.filter(({ hasDrift, hasCycle }) => hasDrift || hasCycle).length
  return (
    <div className={styles.tiles}>
      <MetricTile icon="account_tree" label="Plans" value={plans.length} tone="violet" />
      <MetricTile icon="task_alt" label="Tasks done" value={`${sum('doneCount')}/${sum('taskCount')}`} tone="emerald" />
      <MetricTile icon="percent" label="Avg complete" value={`${Math.round(sum('percentComplete') / plans.length)}%`} tone="sky" />
      <MetricTile icon="warning" label="At risk" value={atRisk} tone={atRisk ? 'amber' : 'stone'} />
    </div>
  )
}

export default function PlansView() {
  const [plans, setPlans] = useState<ProjectSummary[] | null>(null)
  const [error, setError] = useState('')
  const [sought, setSought] = useState('')
  const nodes = useNodeStore((state) => (state.loaded ? state.nodes : null))
  const wanted = usePendingIntentStore(({ pending }) => pending === 'projects')

  // Deleted, brought back by an undo or named anew, also by another window.
  // biome-ignore lint/correctness/useExhaustiveDependencies: other nodes mean other plans
  useEffect(() => {
    let isOpen = true
    api.projects.list().then(
      (list) => isOpen && setPlans(list),
      (fault) => isOpen && setError(`Could not load plans: ${messageOf(fault)}`),
    )
    return () => {
      isOpen = false
    }
  }, [nodes])

  const makePlan = useCallback(async () => {
    setError('')
    try {
      await typeIntoNext(async () => {
        const plan = await useNodeStore.getState().create({ kind: 'folder', title: 'New plan', parentId: null, isPlan: true })
        noteMadeHere(plan.id)
        useViewStore.getState().goProject(plan.id)
      })
    } catch (fault) {
      setError(`Could not create the plan: ${messageOf(fault)}`)
    }
  }, [])
  useEffect(() => {
    if (wanted && usePendingIntentStore.getState().consume('projects')) void makePlan()
  }, [wanted, makePlan])

  // The list knows the plans of every organisation; only those of the one that is open can be worked on.
  const own = nodes ? new Set(nodes.map(({ id }) => id)) : null
  const shown = plans?.filter(({ id }) => own?.has(id) ?? true)
  const isSought = findWords(sought)
  const found = shown?.filter(({ title }) => isSought(title || 'Untitled')) ?? []
  const newPlan = (
    <Button tone="primary" icon="add" onClick={makePlan}>
      New plan
    </Button>
  )
  return (
    <div className={styles.page}>
      <PageHeader
        title="Plans"
        subtitle="Milestones and a timeline built from the tasks you already work in"
        actions={
          !!shown?.length && (
            <>
              <FindField among={shown.length} label="Search plans" value={sought} onChange={setSought} />
              {newPlan}
            </>
          )
        }
      />
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      {!shown && !error && (
        <p className={styles.loading} role="status">
          Loading plans…
        </p>
      )}
      {shown?.length === 0 && (
        <EmptyState className={styles.empty} icon="account_tree" title="No plans yet" action={newPlan}>
          {EMPTY}
        </EmptyState>
      )}
      {!!shown?.length && (
        <>
          <Figures plans={shown} />
          {!found.length && <p className={styles.none}>No plan has these words in its name.</p>}
          <div className={styles.cards}>
            {found.map((plan) => (
              <PlanCard key={plan.id} plan={plan} />
            ))}
          </div>
        </>
      )}
    </div>
  )
}
