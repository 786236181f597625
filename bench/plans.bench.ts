// Plans at the size of a large undertaking, and the list of all plans of a few years.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { closeDb, getDb } from '../main/db/database.ts'
import { createNode } from '../main/db/nodes.ts'
import { setUserDataDir } from '../main/db/userData.ts'
import { getProjectPlan, listProjectSummaries, rescheduleProject } from '../main/plans/plans.ts'
import { DEFAULT_CALENDAR, makeDayToMs } from '../shared/plans/calendar.ts'
import { levelTasks } from '../shared/plans/level.ts'
import { computeSchedule } from '../shared/plans/schedule.ts'
import type { PlanTaskInput } from '../shared/plans/types.ts'
import { median, type Row } from './row.ts'
import { seeded } from './workspace.ts'

export const title = 'Plans'

function fillPlan(tasks: number, random: () => number): string {
  const plan = createNode({ kind: 'folder', title: 'Plan', isPlan: true }).id
  const db = getDb()
  const start = new Date(2026, 0, 5).getTime()
  const insert = db.prepare(
    `INSERT INTO nodes (id, parent_id, kind, title, created_at, updated_at, plan_start, estimate_minutes, org_id)
     VALUES (?, ?, 'task', ?, 1, 1, ?, ?, 'personal')`,
  )
  const link = db.prepare('INSERT OR IGNORE INTO zv_task_deps (id, pred_id, succ_id, created_at) VALUES (?, ?, ?, 1)')
  db.transaction(() => {
    for (let k = 0; k < tasks; k++) {
      insert.run(`${plan}-${k}`, plan, `Task ${k}`, k % 7 ? null : start + k * 3_600_000, Math.ceil(random() * 3000))
      if (k) link.run(`${plan}-link-${k}`, `${plan}-${Math.floor(random() * k)}`, `${plan}-${k}`)
    }
  })()
  return plan
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  const random = seeded(7)
  const rows: Row[] = []
  const add = (name: string, value: number, target?: number) => rows.push({ name, value, unit: 'ms', ...(target && { target }) })
  try {
    const inputs = Array.from(
      { length: 2000 },
      (_, k): PlanTaskInput => ({
        id: `t${k}`,
        durationDays: 1 + Math.floor(random() * 8),
        deps: k ? [`t${Math.floor(random() * k)}`, `t${Math.floor(random() * k)}`] : [],
        isMilestone: k % 20 === 0,
      }),
    )
    const anchor = new Date(2026, 0, 5).getTime()
    add('2,000 tasks scheduled', await median(9, () => computeSchedule(inputs, anchor, makeDayToMs(anchor, DEFAULT_CALENDAR))), 50)
    add('the same levelled between 20 people', await median(5, () => levelTasks(inputs, (id) => `${Number(id.slice(1)) % 20}`)))

    setUserDataDir(folder)
    const large = fillPlan(2000, random)
    add('a plan of 2,000 tasks read and scheduled', await median(7, () => getProjectPlan(large)), 100)
    add('rescheduling it, with its dates written', await median(1, () => rescheduleProject(large)))
    for (let k = 0; k < 200; k++) fillPlan(50, random)
    add('list of 200 plans of 50 tasks', await median(5, () => listProjectSummaries()), 300)
    return rows
  } finally {
    closeDb()
    rmSync(folder, { recursive: true, force: true })
  }
}
