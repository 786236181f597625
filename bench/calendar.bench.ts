// Days in the real window, and what the core does for them: a full list of blocks, a long feed, a plan out of many items.
import { startApplication } from '../e2e/application.ts'
import { createTimeBlock, listBlocksInRange, materializeRecurringBlocks } from '../main/calendar/blocks.ts'
import { sql } from '../main/db/statements.ts'
import { openTestDatabase } from '../main/db/testing.ts'
import { parseIcs } from '../shared/ics/parse.ts'
import { placeItemsInWindows } from '../shared/planner/place.ts'
import { DEFAULT_PLANNER_SETTINGS } from '../shared/planner/settings.ts'
import type { WorkItem } from '../shared/records/workItem.ts'
import { addDays, startOfDay } from '../shared/workItems/due.ts'
import { median, type Row } from './row.ts'

export const title = 'Calendar'

async function month(): Promise<number> {
  const workspace = openTestDatabase()
  const now = Date.now()
  const insert = sql(
    `INSERT INTO time_blocks (id, title, start_ms, duration_min, created_at, updated_at, recurrence, series_id) VALUES (?, 'Write', ?, 45, 1, 1, ?, ?)`,
  )
  workspace.db.transaction(() => {
    for (let k = 0; k < 20_000; k++) {
      const series = k % 2 ? `series ${k % 200}` : null
      const at = now - (k - 1000) * 3_600_000
      insert.run(series ? `${series}@${at}` : `${k}`, at, series && 'weekly', series)
    }
  })()
  createTimeBlock({ startMs: now, durationMin: 30 })
  let turn = now
  const time = await median(15, () => {
    // A minute later each time, so that the series are looked at again.
    turn += 61_000
    materializeRecurringBlocks(turn)
    listBlocksInRange(now - 15 * 86_400_000, now + 15 * 86_400_000)
  })
  workspace.end()
  return time
}

function feed(): Promise<number> {
  const rules = ['DAILY', 'WEEKLY;BYDAY=MO,WE', 'MONTHLY;BYDAY=2TU', 'WEEKLY;INTERVAL=2', 'MONTHLY;BYMONTHDAY=-1']
  const events = Array.from({ length: 500 }, (_, k) =>
    [
      'BEGIN:VEVENT',
      `UID:${k}`,
      `DTSTART;TZID=Europe/Berlin:2022${String((k % 12) + 1).padStart(2, '0')}10T090000`,
      `RRULE:FREQ=${rules[k % rules.length]}`,
      'SUMMARY:Meeting',
      'END:VEVENT',
    ].join('\n'),
  )
  const text = ['BEGIN:VCALENDAR', ...events, 'END:VCALENDAR'].join('\n')
  return median(3, () => parseIcs(text, Date.UTC(2024, 0, 1), Date.UTC(2027, 0, 1)))
}

function plan(): Promise<number> {
  const now = Date.now()
  const items = Array.from({ length: 20_000 }, (_, k) => {
    const dueAt = k % 3 ? new Date(now + (k % 200) * 86_400_000).toISOString() : null
    return {
      id: `${k}`,
      title: 'Task',
      kind: 'work_item',
      workItemState: 'open',
      intentClass: 'to_do',
      dueAt,
      tags: 'a, b',
      updatedAt: now,
    } as WorkItem
  })
  return median(9, () => placeItemsInWindows(items, [], DEFAULT_PLANNER_SETTINGS, addDays(startOfDay(now), 1), now))
}

async function inWindow(): Promise<[week: number, frame: number]> {
  const { page, end } = await startApplication()
  const run = <T>(code: string) => page.evaluate(`(async () => { ${code} })()`) as Promise<T>
  try {
    await run(`
      const day = new Date(); day.setHours(0, 0, 0, 0); day.setDate(day.getDate() - (day.getDay() + 6) % 7)
      for (let k = 0; k < 300; k++) await api.timeBlocks.create({ title: 'Block ' + k, startMs: day.getTime() + Math.floor(k / 14) * 864e5 + (7 + (k % 14)) * 36e5, durationMin: 50 })
      window.painted = () => new Promise((done) => requestAnimationFrame(() => { const { port1, port2 } = new MessageChannel(); port1.onmessage = done; port2.postMessage(0) }))
      __zvView.getState().goCalendar()
      while (document.querySelectorAll('[data-block]').length < 90) await painted()
    `)
    const week = await run<number>(`
      const times = []
      const press = (label) => document.querySelector('[aria-label="' + label + ' week"]').click()
      const first = () => document.querySelector('[data-block]')?.dataset.block
      for (let k = 0; k < 9; k++) {
        const before = first()
        const start = performance.now()
        press(k % 2 ? 'Previous' : 'Next')
        while (first() === before || !first()) await painted()
        times.push(performance.now() - start)
        await new Promise((done) => setTimeout(done, 100))
      }
      press('Previous')
      return times.sort((a, b) => a - b)[4]
    `)
    await page.waitForTimeout(300)
    const box = await page.locator('[data-block]').nth(40).boundingBox()
    if (!box) throw new Error('No block is in sight.')
    const frame = await run<number>(`
      const target = document.elementFromPoint(${box.x + 20}, ${box.y + 20}) ?? document.querySelectorAll('[data-block]')[40]
      const at = (type, x, y) => target.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0, clientX: x, clientY: y }))
      at('pointerdown', ${box.x + 20}, ${box.y + 20})
      const times = []
      for (let k = 0; k < 60; k++) {
        const start = performance.now()
        at('pointermove', ${box.x + 20} + k * 4, ${box.y + 20} + (k % 20) * 6)
        await new Promise((done) => { const { port1, port2 } = new MessageChannel(); port1.onmessage = done; port2.postMessage(0) })
        document.body.getBoundingClientRect()
        times.push(performance.now() - start)
        await painted()
      }
      dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
      return times.sort((a, b) => a - b)[30]
    `)
    return [week, frame]
  } finally {
    await end()
  }
}

export async function run(): Promise<Row[]> {
  const [week, frame] = await inWindow()
  return [
    { name: 'A month out of 20,000 blocks, series checked', value: await month(), unit: 'ms', target: 5 },
    { name: 'A feed with 500 series over three years', value: await feed(), unit: 'ms', target: 1100 },
    { name: 'A day planned out of 20,000 items', value: await plan(), unit: 'ms', target: 50 },
    { name: 'To the next week, 100 blocks', value: week, unit: 'ms', target: 50 },
    { name: 'One step of dragging a block', value: frame, unit: 'ms', target: 17 },
  ]
}
