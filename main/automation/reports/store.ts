// The stored reports.
import { REPORT_SCHEDULES, type Report, type ReportPatch, type ReportSchedule } from '../../../shared/automation/reports.ts'
import { newId } from '../../../shared/newId.ts'
import { parseTextList } from '../../../shared/records/common.ts'
import { notify } from '../../db/notices.ts'
import { getActiveOrgId, getMeta, setMeta } from '../../db/session.ts'
import { inTransaction, sql, updateColumns } from '../../db/statements.ts'
import { chosenAt, columnsOf, FROM_NOW, nextOnTime, type Planned } from '../nextOnTime.ts'

type StoredReport = Report & Planned
interface ReportRow extends Omit<StoredReport, 'sourceTableIds' | 'recipients' | 'lastOutputIsAi' | 'schedule'> {
  sourceTableIds: string
  recipients: string
  schedule: string
  lastOutputIsAi: number
}

const rowToReport = (row: ReportRow): StoredReport => ({
  ...row,
  sourceTableIds: parseTextList(row.sourceTableIds),
  recipients: parseTextList(row.recipients),
  schedule: REPORT_SCHEDULES.find((known) => known === row.schedule) ?? 'manual',
  lastOutputIsAi: row.lastOutputIsAi === 1,
})

const selectReports = (rest: string, ...args: unknown[]): StoredReport[] =>
  sql<unknown[], ReportRow>(
    `SELECT id, title, source_table_ids AS sourceTableIds, schedule, recipients, last_run_at AS lastRunAt, last_output AS lastOutput,
     last_output_is_ai AS lastOutputIsAi, next_run_at AS nextRunAt, month_day AS monthDay, time_of_day AS timeOfDay, created_at AS createdAt, updated_at AS updatedAt
     FROM zv_reports WHERE ${rest}`,
  )
    .all(...args)
    .map(rowToReport)

/** Of the active organisation, the one changed last first. */
export const listReports = (): StoredReport[] => selectReports('org_id = ? ORDER BY updated_at DESC, rowid DESC', getActiveOrgId())
export const getReport = (id: string): StoredReport | null => selectReports('id = ?', id)[0] ?? null

/** Counts from the time that was planned, without one from now. */
export const computeNextRun = (schedule: ReportSchedule, now: number, planned = FROM_NOW): number | null =>
  schedule === 'manual' ? null : nextOnTime(schedule, planned, now)

/** One with a schedule comes due for the first time after it has been generated once. */
export function createReport({ title, sourceTableIds = [], schedule = 'manual', recipients = [] }: ReportPatch): Report {
  const id = newId()
  const now = Date.now()
  sql(
    `INSERT INTO zv_reports (id, title, source_table_ids, schedule, recipients, created_at, updated_at, org_id)
     VALUES (@id, @title, @tables, @schedule, @recipients, @now, @now, @org)`,
  ).run({
    id,
    title: title ?? 'Untitled report',
    tables: JSON.stringify(sourceTableIds),
    schedule,
    recipients: JSON.stringify(recipients),
    now,
    org: getActiveOrgId(),
  })
  notify('automationChanged', 'reports')
  return getReport(id) as Report
}

/** For one that promises to come by itself: its first time is one step from now. */
export function planReport(id: string): void {
  const report = getReport(id)
  if (!report) return
  const now = Date.now()
  updateColumns('zv_reports', id, { next_run_at: computeNextRun(report.schedule, now), ...columnsOf(chosenAt(now)) })
  notify('automationChanged', 'reports')
}

/** A shorter schedule counts from now: nobody waits out the month of the old one. So does the first one of a report that was written by hand. */
function earlierRun(report: StoredReport, schedule: ReportSchedule, now: number): Planned {
  const next = computeNextRun(schedule, now)
  const isSooner = next !== null && (report.nextRunAt === null ? report.lastRunAt !== null : next < report.nextRunAt)
  return isSooner ? { nextRunAt: next, ...chosenAt(now) } : report
}

export function updateReport(id: string, { title, sourceTableIds, schedule, recipients }: ReportPatch): Report | null {
  return inTransaction(() => {
    const before = getReport(id)
    if (!before) return null
    const now = Date.now()
    const planned = schedule !== undefined && earlierRun(before, schedule, now)
    const columns = {
      ...(title !== undefined && { title: String(title) }),
      ...(sourceTableIds !== undefined && { source_table_ids: JSON.stringify(sourceTableIds) }),
      ...(recipients !== undefined && { recipients: JSON.stringify(recipients) }),
      ...(planned && { schedule, next_run_at: planned.nextRunAt, ...columnsOf(planned) }),
    }
    if (!Object.keys(columns).length) return before
    updateColumns('zv_reports', id, { ...columns, updated_at: now })
    notify('automationChanged', 'reports')
    return getReport(id)
  })
}

export function deleteReport(id: string): boolean {
  const isGone = sql('DELETE FROM zv_reports WHERE id = ?').run(id).changes > 0
  if (isGone) notify('automationChanged', 'reports')
  return isGone
}

export interface WrittenReport {
  output: string
  isAi: boolean
  /** Written because its time had come, which stays its time. By hand the user chooses a new one. */
  isDue: boolean
}
export function keepOutput(id: string, { output, isAi, isDue }: WrittenReport): void {
  const report = getReport(id)
  if (!report) return
  const now = Date.now()
  const planned = isDue ? report : { nextRunAt: null, ...chosenAt(now) }
  updateColumns('zv_reports', id, {
    last_output: output,
    last_output_is_ai: isAi ? 1 : 0,
    last_run_at: now,
    next_run_at: computeNextRun(report.schedule, now, planned),
    ...columnsOf(planned),
    updated_at: now,
  })
  notify('automationChanged', 'reports')
}

export const listDueReports = (now = Date.now()): StoredReport[] =>
  listReports().filter(({ schedule, nextRunAt }) => schedule !== 'manual' && nextRunAt !== null && nextRunAt <= now)

/** True for one of all who ask at the same time. It counts as begun until `noteEnded`. */
export function claimDueReport(report: StoredReport, now: number): boolean {
  const { id, schedule, nextRunAt } = report
  return inTransaction(() => {
    const claim = sql('UPDATE zv_reports SET next_run_at = ? WHERE id = ? AND next_run_at = ?')
    const isOwn = claim.run(computeNextRun(schedule, now, report), id, nextRunAt).changes > 0
    if (isOwn) setMeta(BEGUN, JSON.stringify([...listBegunReports(), id]))
    return isOwn
  })
}

const BEGUN = 'reports_begun'
/** Their time had come. What nobody writes now was interrupted by the end of the program. */
export const listBegunReports = (): string[] => parseTextList(getMeta(BEGUN))
export const noteEnded = (id: string): void => setMeta(BEGUN, JSON.stringify(listBegunReports().filter((one) => one !== id)))
