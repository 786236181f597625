import type { projects } from '../../bridge/families/projects.ts'
import { toProjectXml } from '../../shared/plans/projectXml.ts'
import { getNode } from '../db/nodes.ts'
import { writeWhole } from '../export/saveFile.ts'
import { loadProjectCalendar } from '../plans/planRows.ts'
import { captureBaseline, getProjectPlan, levelResources, listProjectSummaries, rescheduleProject } from '../plans/plans.ts'
import { addDependency, removeDependency, saveProjectCalendar, setDependency, setTaskPlan } from '../plans/planWrites.ts'
import { askWhereToSave } from './dialogs.ts'
import type { Handlers } from './handlers.ts'
import { reportNodeUpdated, writeAndReport } from './objectEvents.ts'

export const handlers: Handlers<typeof projects> = {
  list: () => listProjectSummaries(),
  plan: (planId) => getProjectPlan(planId),
  setTaskPlan(taskId, patch) {
    const before = getNode(taskId)
    return writeAndReport(
      undefined,
      () => setTaskPlan(taskId, patch),
      (changed) => changed && reportNodeUpdated(before, getNode(taskId)),
    )
  },
  addDep: (predId, succId, type, lag) => addDependency(predId, succId, type, lag),
  setDep: setDependency,
  removeDep: removeDependency,
  reschedule: (planId) => rescheduleProject(planId),
  captureBaseline: (planId, name) => captureBaseline(planId, name),
  getCalendar: loadProjectCalendar,
  setCalendar: saveProjectCalendar,
  level: (planId) => levelResources(planId),
  async exportXml(planId) {
    const plan = getProjectPlan(planId)
    const name = plan.title.replace(/[^A-Za-z0-9\-_ ]/g, '').trim() || 'project'
    const path = await askWhereToSave('Export to Microsoft Project (XML)', `${name}.xml`, [
      { name: 'Microsoft Project XML', extensions: ['xml'] },
    ])
    if (!path) return { ok: false, canceled: true }
    try {
      await writeWhole(path, toProjectXml(plan))
      return { ok: true, path }
    } catch (error) {
      return { ok: false, error: error instanceof Error ? error.message : String(error) }
    }
  },
}
