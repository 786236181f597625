// For tests: several devices in one process, each with its own copy of the core's modules, workspace, clock and restarts,
// and a service that keeps rows as the real one does.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import type { PendingChanges, PendingDelete, PendingUpsert } from '../../shared/sync/items.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import type { Applied } from './apply.ts'
import type { Source } from './scopes.ts'

interface Kept {
  id: string
  itemType: string
  rev: number
  deleted: boolean
  body: PendingUpsert['body'] | null
  rootId?: string
  isOwn?: boolean
  teamId?: string | null
}

export class TestService {
  readonly items = new Map<string, Kept>()
  /** At which revision each desk was shared last. */
  readonly begun = new Map<string, number>()
  private rev = 0
  /** All devices are one person's, who has brought what is in their organisations, and perhaps what is on their shared desks. */
  private readonly isOwn: boolean

  constructor(isOwn = false) {
    this.isOwn = isOwn
  }

  /** What lies here from an earlier sharing is older than the desk. */
  shareAnew(root: string): void {
    for (const [key, { rootId }] of this.items) if (rootId === root) this.items.delete(key)
    this.begun.set(root, ++this.rev)
  }

  /** The written item, or the one that stands against the change. */
  put(change: PendingUpsert | PendingDelete): { done: boolean; item: Kept } {
    // Each shared desk is a place of its own.
    const key = [change.itemType, change.id, ...(change.rootId ? [change.rootId] : [])].join(' ')
    const now = this.items.get(key)
    if (now && now.rev !== change.baseRev) return { done: false, item: structuredClone(now) }
    const body = 'body' in change ? change.body : null
    const { id, itemType, rootId } = change
    const item: Kept = { id, itemType, rootId, isOwn: this.isOwn || !rootId, rev: ++this.rev, deleted: !body, body: structuredClone(body) }
    this.items.set(key, item)
    return { done: true, item: structuredClone(item) }
  }

  since(cursor: number): { items: Kept[]; now: number } {
    const items = [...this.items.values()].filter((item) => item.rev > cursor).sort((a, b) => a.rev - b.rev)
    return { items: structuredClone(items), now: this.rev }
  }
}

async function loadCore() {
  vi.resetModules()
  const [
    database,
    statements,
    userData,
    nodes,
    trash,
    widgets,
    widgetFiles,
    documents,
    tables,
    blocks,
    pending,
    apply,
    cursors,
    edits,
    rows,
    sharedDesks,
    scopes,
    liveEdits,
    wires,
    workspaceOwner,
    session,
    widgetLinks,
    files,
    sharedFiles,
    contract,
    leftOrganisations,
    lineage,
    restored,
    oldTies,
    fileBytes,
    fileVersions,
    begunRows,
    unbroughtWords,
    liveCopies,
    carriedOff,
  ] = await Promise.all([
    import('../db/database.ts'),
    import('../db/statements.ts'),
    import('../db/userData.ts'),
    import('../db/nodes.ts'),
    import('../db/trash.ts'),
    import('../db/widgets.ts'),
    import('../db/widgetFiles.ts'),
    import('../db/documents.ts'),
    import('../db/tables.ts'),
    import('../calendar/blocks.ts'),
    import('./pending.ts'),
    import('./apply.ts'),
    import('./cursors.ts'),
    import('./applyEdits.ts'),
    import('./rows.ts'),
    import('./sharedDesks.ts'),
    import('./scopes.ts'),
    import('./liveEdits.ts'),
    import('./wires.ts'),
    import('./workspaceOwner.ts'),
    import('../db/session.ts'),
    import('../db/widgetLinks.ts'),
    import('../db/files.ts'),
    import('./sharedFiles.ts'),
    import('../platform/contract.ts'),
    import('./leftOrganisations.ts'),
    import('./lineage.ts'),
    import('./restored.ts'),
    import('./oldTies.ts'),
    import('./fileBytes.ts'),
    import('./fileVersions.ts'),
    import('./begunRows.ts'),
    import('./unbroughtWords.ts'),
    import('./liveCopies.ts'),
    import('./carriedOff.ts'),
  ])
  return {
    ...database,
    ...statements,
    ...userData,
    ...nodes,
    ...trash,
    ...widgets,
    ...widgetFiles,
    ...documents,
    ...tables,
    ...blocks,
    ...pending,
    ...apply,
    ...cursors,
    ...edits,
    ...rows,
    ...sharedDesks,
    ...scopes,
    ...liveEdits,
    ...wires,
    ...workspaceOwner,
    ...session,
    ...widgetLinks,
    ...files,
    ...sharedFiles,
    ...leftOrganisations,
    ...lineage,
    ...restored,
    ...oldTies,
    ...fileBytes,
    ...fileVersions,
    ...begunRows,
    ...unbroughtWords,
    ...liveCopies,
    ...carriedOff,
    setPlatform: contract.setPlatform,
  }
}

export class TestDevice {
  private readonly folder = mkdtempSync(join(tmpdir(), 'ombrix-device-'))
  /** How far its clock is off. */
  skew = 0

  readonly name: string
  readonly core: Awaited<ReturnType<typeof loadCore>>
  private readonly clock: () => number

  private constructor(name: string, core: Awaited<ReturnType<typeof loadCore>>, clock: () => number) {
    this.name = name
    this.core = core
    this.clock = clock
    core.setUserDataDir(this.folder)
    this.open()
  }

  static async open(name: string, clock: () => number): Promise<TestDevice> {
    return new TestDevice(name, await loadCore(), clock)
  }

  now(): number {
    return this.clock() + this.skew
  }

  /** The triggers ask the database for the time; here it asks the device. */
  private open(): void {
    const db = this.core.getDb()
    db.pragma('trusted_schema = ON')
    db.pragma('synchronous = OFF')
    db.function('unixepoch', () => this.now() / 1000)
  }

  /** Runs the work with this device's clock. */
  run<Result>(work: (core: TestDevice['core']) => Result): Result {
    const time = vi.spyOn(Date, 'now').mockReturnValue(this.now())
    try {
      return work(this.core)
    } finally {
      time.mockRestore()
    }
  }

  restart(): void {
    this.run((core) => core.closeDb())
    this.open()
  }

  /** As new, which takes a hundredth of the time of a new workspace. */
  clear(): void {
    const db = this.core.getDb()
    db.pragma('foreign_keys = OFF')
    const tables = [
      ...Object.values(SYNC_TABLES),
      'sync_edits',
      'sync_gone',
      'sync_waiting',
      'sync_bases',
      'sync_words',
      'sync_ahead',
      'sync_sent',
      'sync_cells',
      'sync_notes',
      'sync_attached',
      'sync_columns',
      'sync_begun_rows',
      'shared_files',
      'doc_snapshots',
      'wi_local',
      'widget_links',
      'change_log',
    ]
    db.transaction(() => {
      db.exec('INSERT OR IGNORE INTO sync_applying VALUES (1)')
      for (const table of tables) db.exec(`DELETE FROM ${table}`)
      // What opening a workspace does once is done, or the next restart would edit rows by the real clock.
      db.exec("DELETE FROM sync_meta WHERE key NOT GLOB 'plan_flag_*'")
      db.exec('DELETE FROM sync_applying')
    })()
    db.pragma('foreign_keys = ON')
    this.skew = 0
  }

  end(): void {
    this.core.closeDb()
    rmSync(this.folder, { recursive: true, force: true })
  }
}

/** A scope of the service, and how a device sends to it and takes from it. */
export interface Road {
  service: TestService
  cursor: string
  pending: (core: TestDevice['core']) => PendingChanges
  source: Source
}
export const personalRoad = (service: TestService): Road => ({
  service,
  cursor: 'personal',
  pending: (core) => core.pendingPersonal(),
  source: { kind: 'personal' },
})
export const orgRoad = (service: TestService, orgId: string): Road => ({
  service,
  cursor: orgId,
  pending: (core) => core.pendingOrg(orgId),
  source: { kind: 'org', orgId },
})
export const sharedRoad = (service: TestService): Road => ({
  service,
  cursor: 'shared',
  pending: (core) => core.pendingShared(),
  source: { kind: 'shared', ownerHandles: {} },
})

/** One pass, cut wherever the caller stops asking for more. */
export function* syncPass(
  device: TestDevice,
  { service, cursor, pending, source }: Road,
  note: (applied: Applied) => unknown = () => {},
): Generator<void> {
  const { upserts, deletes } = device.run(pending)
  for (const change of [...upserts, ...deletes]) {
    yield
    const { done, item } = service.put(change)
    yield
    device.run((core) => {
      if (done) return core.markPushed(change.itemType, change.id, item.rev)
      note(core.applyItems([item], source))
      core.advanceBaseRev(change.itemType, change.id, item.rev)
    })
  }
  yield
  const { items, now } = service.since(device.run((core) => core.readCursor(cursor)))
  const begun = [...service.begun]
  yield
  device.run((core) => {
    for (const [root, rev] of begun) {
      if (!core.isOfEarlierSharing(root, rev)) continue
      core.pruneSharedDesk(root)
      core.adoptSharedDesk(root)
    }
    note(core.applyItems(items, source))
    core.writeCursor(cursor, now)
    core.letGoOfUnbroughtWords('')
  })
}

/** Drawn numbers from 0 to 1, the same ones for a seed. */
export function seeded(seed: number): () => number {
  let state = seed * 7919
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return (state >>> 8) / 2 ** 23
  }
}
