// All reports, and the one that is open.
import { useEffect } from 'react'
import type { Report } from '../../../../shared/automation/reports.ts'
import { api } from '../../lib/api/index.ts'
import { formatMoment, formatTimeAgo } from '../../lib/dates.ts'
import { Chip } from '../../lib/kit/Chip.tsx'
import { countsPerGroup } from '../../lib/services/dashboard.ts'
import { counted, growthOf } from '../dashboard/figures.ts'
import { ModuleDashboard } from '../dashboard/ModuleDashboard.tsx'
import { messageOf } from '../lib/recordStore.ts'
import { PickRow, SplitSheet } from '../lib/SplitSheet.tsx'
import { useChosen } from '../lib/useChosen.ts'
import { useTables } from '../lib/useTables.ts'
import { ReportEditor, SCHEDULE_LABELS } from './ReportEditor.tsx'
import { useReportsStore } from './reportsStore.ts'

const MOST_RUNS = 5
const lastRun = ({ lastRunAt }: Report) => `Last run ${lastRunAt ? formatMoment(lastRunAt) : 'never'}`

function Overview({ reports, onOpen, onNew }: { reports: readonly Report[]; onOpen: (id: string) => void; onNew: () => unknown }) {
  const { points, ...growth } = growthOf(reports)
  const count = (matches: (report: Report) => boolean) => reports.filter(matches).length
  return (
    <ModuleDashboard
      moduleKey="reports"
      title="Reports"
      subtitle="Turn the tables you already keep into a written report, on a schedule, emailed to your team"
      icon="bar_chart"
      accentClass="sky"
      stats={[
        { icon: 'bar_chart', label: 'Reports', tone: 'sky', ...growth },
        { icon: 'schedule', label: 'Scheduled', tone: 'accent', value: count(({ schedule }) => schedule !== 'manual') },
        { icon: 'hourglass_empty', label: 'Never run', tone: 'amber', value: count(({ lastRunAt }) => !lastRunAt) },
        { icon: 'auto_awesome', label: 'AI-written', tone: 'violet', value: count(({ lastOutputIsAi }) => lastOutputIsAi) },
      ]}
      timeline={{
        title: 'Reports created',
        points,
        tone: 'sky',
        unit: 'reports',
        bucketLabel: 'last 8 weeks',
        emptyHint: 'Create your first report to see your cadence here.',
      }}
      breakdown={{
        title: 'By schedule',
        items: countsPerGroup(reports, ({ schedule }) => SCHEDULE_LABELS[schedule]).map((item) => ({
          ...item,
          tone: item.label === SCHEDULE_LABELS.manual ? 'stone' : 'sky',
        })),
        emptyHint: 'No reports yet.',
      }}
      activity={{
        items: reports
          .filter(({ lastRunAt }) => lastRunAt !== null)
          .toSorted((a, b) => (b.lastRunAt ?? 0) - (a.lastRunAt ?? 0))
          .slice(0, MOST_RUNS)
          .map(({ id, title, lastRunAt }) => ({
            id,
            icon: 'description',
            text: title || 'Untitled report',
            meta: formatTimeAgo(lastRunAt ?? 0),
          })),
      }}
      recentItems={{
        label: 'Your reports',
        items: reports.slice(0, 6).map((report) => ({
          id: report.id,
          title: report.title,
          subtitle: report.recipients.length ? counted(report.recipients.length, 'recipient') : 'No recipients yet',
          meta: report.lastRunAt ? lastRun(report) : 'Not run yet',
          ...(report.schedule !== 'manual' && { status: { tone: 'info' as const, label: SCHEDULE_LABELS[report.schedule] } }),
          onOpen: () => onOpen(report.id),
        })),
        onCreate: onNew,
        createLabel: 'New report',
        emptyHint: 'No reports yet. Create one to summarise a table on a schedule and send it to the people who need it.',
      }}
    />
  )
}

export default function ReportsScreen() {
  const { reports, loaded, error } = useReportsStore()
  const tables = useTables()
  const {
    chosen: report,
    choose,
    create,
    trouble,
    setTrouble,
  } = useChosen(reports, 'reports', 'a report', () => useReportsStore.getState().create({ title: 'New report' }))
  useEffect(() => {
    const { load } = useReportsStore.getState()
    void load()
    api.reports.runDue().then(load, (fault) => setTrouble(`Could not run due reports: ${messageOf(fault)}`))
  }, [setTrouble])

  return (
    <SplitSheet
      testId="reports-screen"
      entity={{ kind: 'tool', id: 'reports' }}
      icon="bar_chart"
      tone="sky"
      title="OmbrixReports"
      line="Reports from your tables, on a schedule."
      newLabel="New report"
      onNew={create}
      loaded={loaded}
      errors={[error && `Could not load reports: ${error}`, tables.error && `Could not load reports: ${tables.error}`, trouble]}
      isChosen={report !== undefined}
      onOverview={() => choose(null)}
      rows={reports.map((one) => (
        <PickRow
          key={one.id}
          title={one.title || 'Untitled report'}
          detail={lastRun(one)}
          isOn={one.id === report?.id}
          chips={<Chip tone={one.schedule === 'manual' ? undefined : 'accent'}>{one.schedule}</Chip>}
          onClick={() => choose(one.id)}
        />
      ))}
    >
      {report ? (
        <ReportEditor key={report.id} report={report} tables={tables.tables} onDeleted={() => choose(null)} />
      ) : (
        loaded && <Overview reports={reports} onOpen={choose} onNew={create} />
      )}
    </SplitSheet>
  )
}
