// Taking in a large folder, and a folder of twenty thousand entries.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { closeDb, getDb } from '../main/db/database.ts'
import { listLargeFolder, searchFileEntries } from '../main/db/fileManager.ts'
import { setUserDataDir } from '../main/db/userData.ts'
import { importFolderTree } from '../main/files/takeIn.ts'
import { setPlatform } from '../main/platform/contract.ts'
import { createStandInPlatform } from '../main/platform/standIn.ts'
import { exportWorkspaceJson } from '../main/workspaceExport/exportWorkspace.ts'
import { importWorkspaceJson } from '../main/workspaceExport/importWorkspace.ts'
import { median, type Row } from './row.ts'

export const title = 'Files'

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  const rows: Row[] = []
  const add = (name: string, value: number, target?: number) => rows.push({ name, value, unit: 'ms', ...(target && { target }) })
  try {
    const source = join(folder, 'source')
    for (let at = 0; at < 50; at++) {
      mkdirSync(join(source, `box ${at}`), { recursive: true })
      for (let k = 0; k < 100; k++) writeFileSync(join(source, `box ${at}`, `note ${k}.txt`), `Note ${k} of box ${at}`)
    }
    setUserDataDir(join(folder, 'data'))
    mkdirSync(join(folder, 'data'))
    setPlatform(createStandInPlatform())
    getDb()
    const delay = monitorEventLoopDelay({ resolution: 5 })
    delay.enable()
    const start = performance.now()
    await importFolderTree(source, null)
    add('Taking in a folder of 5,000 small files', performance.now() - start, 10_000)
    delay.disable()
    add('The longest that this held the core', delay.percentile(99.9) / 1e6, 20)

    const insert = getDb().prepare(
      `INSERT INTO zv_files (id, parent_id, kind, original_name, display_name, mime_type, ext, size_bytes, created_at, updated_at, org_id)
       VALUES (?, 'big', 'file', ?, ?, 'application/pdf', '.pdf', ?, ?, ?, 'personal')`,
    )
    getDb().exec(
      "INSERT INTO zv_files (id, kind, original_name, created_at, updated_at, org_id) VALUES ('big', 'folder', 'Big', 1, 1, 'personal')",
    )
    getDb().transaction(() => {
      for (let k = 0; k < 20_000; k++) insert.run(`big-${k}`, `Report ${k}.pdf`, `Report ${k}.pdf`, k, k, k)
    })()
    delay.reset()
    delay.enable()
    add('Listing a folder of 20,000 entries', await median(5, () => listLargeFolder('big')), 100)
    delay.disable()
    add('The longest that this held the core', delay.max / 1e6, 50)
    add('Searching 25,000 names', await median(5, () => searchFileEntries('report 77')), 50)
    const file = join(folder, 'export.json')
    add('Writing the workspace to one file', await median(3, () => exportWorkspaceJson(file)))
    add('Reading it back where everything is there already', await median(3, () => importWorkspaceJson(file)))
  } finally {
    closeDb()
    rmSync(folder, { recursive: true, force: true })
  }
  return rows
}
