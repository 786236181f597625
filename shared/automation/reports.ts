// A report: some tables, a schedule and who gets it.
import type { Schedule } from './flows.ts'

export const REPORT_SCHEDULES = ['manual', 'daily', 'weekly', 'monthly'] as const satisfies readonly ('manual' | Schedule)[]
export type ReportSchedule = (typeof REPORT_SCHEDULES)[number]

export interface Report {
  id: string
  title: string
  /** None: every table. */
  sourceTableIds: string[]
  schedule: ReportSchedule
  recipients: string[]
  lastRunAt: number | null
  /** Markdown. */
  lastOutput: string | null
  /** Written by AI; else it is the plain summary of the data. */
  lastOutputIsAi: boolean
  nextRunAt: number | null
  createdAt: number
  updatedAt: number
}
export type ReportPatch = Partial<Pick<Report, 'title' | 'sourceTableIds' | 'schedule' | 'recipients'>>

export interface ReportOutcome {
  ok: boolean
  output: string
  isAi: boolean
  needsApiKey?: boolean
  /** Why AI did not write it. */
  reason?: string
}
