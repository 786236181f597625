// All flows, and the one that is open.
import { useEffect } from 'react'
import type { Flow } from '../../../../shared/automation/flows.ts'
import { api } from '../../lib/api/index.ts'
import { formatDay, formatTimeAgo } from '../../lib/dates.ts'
import { Chip } from '../../lib/kit/Chip.tsx'
import type { Accent } from '../../lib/page/accents.ts'
import { countsPerGroup } from '../../lib/services/dashboard.ts'
import { counted, growthOf } from '../dashboard/figures.ts'
import { ModuleDashboard, type RecentItem } from '../dashboard/ModuleDashboard.tsx'
import { messageOf } from '../lib/recordStore.ts'
import { PickRow, SplitSheet } from '../lib/SplitSheet.tsx'
import { useChosen } from '../lib/useChosen.ts'
import { useTables } from '../lib/useTables.ts'
import { FlowEditor } from './FlowEditor.tsx'
import { useFlowsStore } from './flowsStore.ts'
import { describeTrigger } from './words.ts'

const TONES: Readonly<Record<string, Accent>> = { schedule: 'accent', event: 'violet', webhook: 'sky' }

const MOST_RUNS = 5

function statusOf({ enabled, lastStatus }: Flow): RecentItem['status'] {
  if (lastStatus === 'error') return { tone: 'bad', label: 'Last run failed' }
  return enabled ? { tone: 'good', label: 'On' } : { label: 'Off' }
}

function Overview({ flows, onOpen, onNew }: { flows: readonly Flow[]; onOpen: (id: string) => void; onNew: () => unknown }) {
  const { points, ...growth } = growthOf(flows)
  return (
    <ModuleDashboard
      moduleKey="flows"
      title="Flows"
      subtitle="Automate your workspace, an ordered set of actions that runs by hand or on a schedule"
      icon="bolt"
      accentClass="violet"
      stats={[
        { icon: 'bolt', label: 'Flows', tone: 'violet', ...growth },
        { icon: 'power_settings_new', label: 'On', tone: 'emerald', value: flows.filter(({ enabled }) => enabled).length },
        { icon: 'error', label: 'Failing', tone: 'rose', value: flows.filter(({ lastStatus }) => lastStatus === 'error').length },
        { icon: 'schedule', label: 'Never run', tone: 'amber', value: flows.filter(({ lastRunAt }) => !lastRunAt).length },
      ]}
      timeline={{
        title: 'Flows created',
        points,
        tone: 'violet',
        unit: 'flows',
        bucketLabel: 'last 8 weeks',
        emptyHint: 'Build your first flow to see your automation grow here.',
      }}
      breakdown={{
        title: 'By trigger',
        items: countsPerGroup(flows, ({ trigger }) => trigger.kind).map(({ label, value }) => ({
          label: label.charAt(0).toUpperCase() + label.slice(1),
          value,
          tone: TONES[label] ?? 'stone',
        })),
        emptyHint: 'No flows yet.',
      }}
      activity={{
        items: flows
          .filter(({ lastRunAt }) => lastRunAt !== null)
          .toSorted((a, b) => (b.lastRunAt ?? 0) - (a.lastRunAt ?? 0))
          .slice(0, MOST_RUNS)
          .map(({ id, title, lastStatus, lastRunAt }) => ({
            id,
            icon: lastStatus === 'error' ? 'error' : 'check_circle',
            tone: lastStatus === 'error' ? 'rose' : 'emerald',
            text: title || 'Untitled flow',
            meta: formatTimeAgo(lastRunAt ?? 0),
          })),
      }}
      recentItems={{
        label: 'Your flows',
        items: flows.slice(0, 6).map((flow) => ({
          id: flow.id,
          title: flow.title,
          subtitle: `Runs ${describeTrigger(flow)}, ${counted(flow.actions.length, 'action')}`,
          meta: flow.lastRunAt ? `Last run ${formatDay(flow.lastRunAt)}` : 'Not run yet',
          status: statusOf(flow),
          onOpen: () => onOpen(flow.id),
        })),
        onCreate: onNew,
        createLabel: 'New flow',
        emptyHint: 'No flows yet. Create one to run a sequence of actions across your workspace, automatically.',
      }}
    />
  )
}

export default function FlowsScreen() {
  const { flows, loaded, error } = useFlowsStore()
  const tables = useTables()
  const {
    chosen: flow,
    choose,
    create,
    trouble,
    setTrouble,
  } = useChosen(flows, 'flows', 'a flow', () => useFlowsStore.getState().create({ title: 'New flow' }))
  useEffect(() => {
    const { load } = useFlowsStore.getState()
    void load()
    api.flows.runDue().then(load, (fault) => setTrouble(`Could not run due flows: ${messageOf(fault)}`))
  }, [setTrouble])

  return (
    <SplitSheet
      testId="flows-screen"
      entity={{ kind: 'tool', id: 'flows' }}
      icon="bolt"
      tone="violet"
      title="OmbrixFlow"
      line="When this happens, do that."
      newLabel="New flow"
      onNew={create}
      loaded={loaded}
      errors={[error && `Could not load flows: ${error}`, tables.error && `Could not load flows: ${tables.error}`, trouble]}
      isChosen={flow !== undefined}
      onOverview={() => choose(null)}
      rows={flows.map((one) => (
        <PickRow
          key={one.id}
          title={one.title || 'Untitled flow'}
          detail={`${one.actions.length ? counted(one.actions.length, 'step') : 'No steps yet'} · ${describeTrigger(one)}`}
          isOn={one.id === flow?.id}
          isOff={!one.enabled}
          chips={
            <>
              {!one.enabled && <Chip>Off</Chip>}
              {one.lastStatus === 'ok' && one.enabled && <Chip tone="good">OK</Chip>}
              {one.lastStatus === 'error' && <Chip tone="bad">Error</Chip>}
            </>
          }
          onClick={() => choose(one.id)}
        />
      ))}
    >
      {flow ? (
        <FlowEditor key={flow.id} flow={flow} tables={tables.tables} onDeleted={() => choose(null)} />
      ) : (
        loaded && <Overview flows={flows} onOpen={choose} onNew={create} />
      )}
    </SplitSheet>
  )
}
