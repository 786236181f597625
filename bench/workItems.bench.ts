// Work items at the size of a few years of use: their lists, the reading of a capture, and what runs every half minute.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pack, unpack } from '../bridge/wire.ts'
import { closeDb, getDb } from '../main/db/database.ts'
import { setPeopleDirectory } from '../main/db/session.ts'
import { runSweepOnce } from '../main/notifications/sweep.ts'
import { setPlatform } from '../main/platform/contract.ts'
import { createStandInPlatform } from '../main/platform/standIn.ts'
import { classifyCapture } from '../main/workItems/capture/classify.ts'
import { attentionBadgeCounts, listWorkItems } from '../main/workItems/reads.ts'
import { updateWorkItemFields } from '../main/workItems/store.ts'
import { INTENT_CLASSES } from '../shared/workItems/intents.ts'
import { groupItemsByDueBucket, groupItemsByQueue, matchesWorkItemFilter, WORK_ITEM_FILTERS } from '../shared/workItems/lists.ts'
import { type PackedItems, packItems, unpackItems } from '../shared/workItems/packedItems.ts'
import { ACTIVE_WORK_ITEM_STATES, TERMINAL_WORK_ITEM_STATES } from '../shared/workItems/states.ts'
import { median, type Row } from './row.ts'
import { makeWorkspace, seeded } from './workspace.ts'

export const title = 'Work items'

const ITEMS = 20_000
const DAY = 86_400_000

export function spreadItems(): void {
  const db = getDb()
  const random = seeded(4)
  const oneOf = <T>(values: readonly T[]) => values[Math.floor(random() * values.length)]
  const change = db.prepare('UPDATE nodes SET intent_class = ?, work_item_state = ?, due_at = ?, tags = ?, wi_origin = ? WHERE id = ?')
  const notice = db.prepare(
    `INSERT INTO wi_notifications (id, queue, title, deliver_at, delivered_at, trigger, created_at) VALUES (?, ?, 'Old', ?, ?, 'x', 1)`,
  )
  db.transaction(() => {
    for (let k = 0; k < ITEMS; k++) {
      const due = random() < 0.4 ? new Date(Date.now() + (random() - 0.5) * 120 * DAY).toISOString() : null
      const state = oneOf(random() < 0.1 ? ACTIVE_WORK_ITEM_STATES : TERMINAL_WORK_ITEM_STATES)
      change.run(oneOf(INTENT_CLASSES), state, due, `tag ${Math.floor(random() * 5000)}, second ${k % 300}`, 'human', `item-${k}`)
    }
    for (let k = 0; k < 100_000; k++) notice.run(`old-${k}`, oneOf(INTENT_CLASSES), Date.now() - k * 60_000, Date.now() - k * 60_000)
  })()
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  setPlatform(createStandInPlatform())
  try {
    const size = { desks: 2000, widgets: 30_000, tables: 0, rows: 0, events: 200_000, documents: 0, activity: 0, workItems: ITEMS }
    makeWorkspace(folder, size)
    spreadItems()
    const rows: Row[] = []
    const add = (name: string, value: number, target?: number) => rows.push({ name, value, unit: 'ms', ...(target && { target }) })
    const items = listWorkItems()
    add('list of 20,000 items', await median(7, listWorkItems), 150)
    add('the list on its way to the page', await median(5, () => unpackItems(unpack(pack(packItems(items))) as PackedItems)))
    add('count on the bell', await median(7, attentionBadgeCounts), 20)
    const now = Date.now()
    add('sorting and grouping them', await median(7, () => groupItemsByQueue(items, now)), 50)
    add('the same by due day', await median(7, () => groupItemsByDueBucket(items, now)), 50)
    add(
      'all filters over them',
      await median(7, () => WORK_ITEM_FILTERS.map(({ id }) => items.filter((item) => matchesWorkItemFilter(item, id, now)).length)),
      50,
    )
    runSweepOnce()
    add('the sweep of every half minute', await median(9, () => runSweepOnce()), 20)
    add('joining a group', await median(9, () => updateWorkItemFields('item-1', { groupId: 'item-2' })), 20)

    const names = 'Ana Ben Chloé Dana Emre Farah Goran Hana Ivo Jana'.split(' ')
    setPeopleDirectory(
      Array.from({ length: 500 }, (_, k) => ({
        accountId: `acc_${k}`,
        handle: `handle${k}`,
        firstName: `${names[k % 10]}${k}`,
        lastName: `Family${k}`,
      })),
    )
    const long = 'Yesterday the river was high and the letters lay open and nobody knew why '.repeat(27).slice(0, 2000)
    add('reading a capture of 2,000 characters', await median(9, () => classifyCapture(long)), 20)
    add('reading a short one', await median(9, () => classifyCapture('remind me to call Dana3 by friday')), 20)
    return rows
  } finally {
    closeDb()
    rmSync(folder, { recursive: true, force: true })
  }
}
