// Reports written on a schedule.
import type { Report, ReportOutcome, ReportPatch } from '../../shared/automation/reports.ts'
import { call, object, type Page, string } from '../family.ts'

export const reports = {
  list: call<() => Report[]>(null),
  get: call<(id: string) => Report | null>([string]),
  create: call<(draft: ReportPatch) => Report>([object]),
  update: call<(id: string, patch: ReportPatch) => Report | null>([string, object]),
  delete: call<(id: string) => boolean>([string]),
  generate: call<(id: string) => ReportOutcome>([string]),
  runDue: call<() => { generated: number; failed: number }>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly reports: Page<typeof reports>
  }
}
