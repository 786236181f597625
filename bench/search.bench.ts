// Search over the workspace at the size of a few years of use, and the index behind it.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { closeDb, getDb } from '../main/db/database.ts'
import { writeWhenSound } from '../main/db/documentBodies.ts'
import { createDocument } from '../main/db/documents.ts'
import { reindexSourceChunks, searchChunks, sweepDocumentChunks, sweepWidgetChunks } from '../main/knowledge/chunks/index.ts'
import { searchAll } from '../main/knowledge/search/index.ts'
import { PERSONAL_ORG_ID } from '../shared/records/common.ts'
import { median, type Row } from './row.ts'
import { LARGE, makeWorkspace } from './workspace.ts'

export const title = 'Search'

/** The most work that the core's thread did at a stretch, whatever else the computer has to do. */
async function longestHold(work: () => Promise<unknown>): Promise<number> {
  const worked = () => {
    const { user, system } = process.threadCpuUsage()
    return (user + system) / 1000
  }
  let last = worked()
  let longest = 0
  const timer = setInterval(() => {
    const now = worked()
    longest = Math.max(longest, now - last)
    last = now
  }, 1)
  await work()
  await pause(5)
  clearInterval(timer)
  return longest
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  try {
    makeWorkspace(folder)
    getDb().exec("UPDATE zv_tables SET task_id = 'desk-' || rowid")
    // The engine still clears away what making the workspace has left behind.
    await pause(500)
    let first = 0
    const hold = await longestHold(async () => {
      first = await median(1, async () => {
        await sweepDocumentChunks()
        await sweepWidgetChunks()
      })
    })
    const rows: Row[] = [
      { name: `first index of ${LARGE.widgets.toLocaleString('en')} widgets and all documents`, value: first, unit: 'ms' },
      { name: 'longest hold of the core meanwhile', value: hold, unit: 'ms', target: 10 },
      { name: 'looking for changes after a start', value: await median(3, sweepWidgetChunks), unit: 'ms' },
      { name: 'the first search after a start', value: await median(1, () => searchAll('first')), unit: 'ms' },
    ]
    for (const query of ['pl', 'plan', 'river garden', 'recip', 'nowhere', 'Ärzte'])
      rows.push({ name: `"${query}"`, value: await median(9, () => searchAll(query)), unit: 'ms', target: 20 })
    const orgId = PERSONAL_ORG_ID
    rows.push({
      name: 'passages for a question',
      value: await median(9, () => searchChunks('plan the river garden', { orgId })),
      unit: 'ms',
      target: 20,
    })
    const text = Array.from({ length: 20 }, (_, at) => `The plan has a draft number ${at}. `.repeat(35)).join('\n\n')
    let edit = 0
    const save = () => reindexSourceChunks({ sourceType: 'document', sourceId: 'document-7', title: `Plan ${edit++}`, text, orgId })
    rows.push({ name: 'a saved document of 20 passages', value: await median(9, save), unit: 'ms', target: 20 })
    const cells = Array.from({ length: 200_000 }, (_, row) => Array.from({ length: 9 }, (_, column) => `${row * column}`))
    const sheet = { version: 2, sheets: [{ id: 'all', name: 'All', columns: [...'ABCDEFGHI'], rows: cells }], activeSheet: 0 }
    const body = new TextEncoder().encode(JSON.stringify(sheet))
    await pause(500)
    const store = async () => writeWhenSound(body, () => createDocument({ docType: 'sheet', title: 'Large', body }))
    rows.push({ name: 'a sheet of 1.8 million cells stored: longest hold', value: await longestHold(store), unit: 'ms', target: 100 })
    rows.push({ name: 'the same read for the index: longest hold', value: await longestHold(sweepDocumentChunks), unit: 'ms', target: 50 })
    return rows
  } finally {
    closeDb()
    rmSync(folder, { recursive: true, force: true })
  }
}
