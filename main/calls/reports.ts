import type { reports } from '../../bridge/families/reports.ts'
import { generateReport, runDueReports } from '../automation/reports/generate.ts'
import { createReport, deleteReport, getReport, listReports, updateReport } from '../automation/reports/store.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof reports> = {
  list: listReports,
  get: getReport,
  create: createReport,
  update: updateReport,
  delete: deleteReport,
  generate: generateReport,
  runDue: () => runDueReports(),
}
