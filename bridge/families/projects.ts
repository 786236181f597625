// Project plans.
import { call, number, object, optional, type Page, string } from '../family.ts'

export const projects = {
  list: call(null),
  plan: call([string]),
  setTaskPlan: call([string, object]),
  addDep: call([string, string, optional(string, 'FS'), optional(number, 0)]),
  setDep: call([string, string, string, number]),
  removeDep: call([string, string]),
  reschedule: call([string]),
  captureBaseline: call([string, string]),
  getCalendar: call([string]),
  setCalendar: call([string, object]),
  level: call([string]),
  exportXml: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly projects: Page<typeof projects>
  }
}
