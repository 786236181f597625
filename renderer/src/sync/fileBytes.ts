// Carries the bytes of files that the service or this device lacks. They never cross the bridge.

import type { FilePlace } from '../../../bridge/families/workspaceSync.ts'
import { isPersonalOrg } from '../../../shared/organisation.ts'
import { api } from '../lib/api/index.ts'
import type { SyncPass } from './passState.ts'
import { orgScope, personalScope } from './scopes.ts'
import { tellKeptChanges, tellOtherVersion } from './tellApart.ts'

/** The rest follows with the next pass, so that a folder of films does not hold up a word. */
const MOST_A_PASS = 8
/** A file that the service does not have yet is asked for again after these times. */
const PAUSES_MS = [60_000, 10 * 60_000, 60 * 60_000]

const missing = new Map<string, { times: number; next: number }>()

/** What is missing here is asked for anew as soon as there is a newer version of it. */
const keyOf = ({ id, mark }: FilePlace) => `${id} ${mark}`

interface Road {
  path: string
  headers: Record<string, string>
}
function roadOf({ id, orgId }: FilePlace, { token }: SyncPass): Road {
  const { filesPath, headers } = isPersonalOrg(orgId) ? personalScope : orgScope(orgId)
  return { path: `${filesPath}/${encodeURIComponent(id)}`, headers: { ...headers, authorization: `Bearer ${token}` } }
}

export async function carryFileBytes(takesPart: (orgId: string) => boolean, pass: SyncPass): Promise<void> {
  const [waiting, wanted] = await Promise.all([api.workspaceSync.filesToSend(), api.workspaceSync.filesToFetch()])
  const toSend = waiting.filter(({ orgId }) => takesPart(orgId))
  for (const file of toSend.slice(0, MOST_A_PASS)) {
    if (pass.isCut) return
    const { path, headers } = roadOf(file, pass)
    const status = await api.accountService.sendFile(file.id, path, headers)
    if (status >= 200 && status < 300) {
      await api.workspaceSync.noteFileSent(file.id)
      pass.hasCarried = true
    } else pass.noteFailure({ ok: false, status, json: null })
  }
  const now = Date.now()
  const toFetch = wanted.filter((file) => takesPart(file.orgId) && (missing.get(keyOf(file))?.next ?? 0) <= now)
  for (const file of toFetch.slice(0, MOST_A_PASS)) {
    if (pass.isCut) return
    const { path, headers } = roadOf(file, pass)
    const { status, other } = await api.accountService.storeFile(file.id, path, headers)
    if (other) tellOtherVersion(other)
    if (status === 200) {
      missing.delete(keyOf(file))
      pass.changedTypes.add('file')
      pass.hasCarried = true
      continue
    }
    if (!status) return pass.noteFailure({ ok: false, status, json: null })
    const times = missing.get(keyOf(file))?.times ?? 0
    missing.set(keyOf(file), { times: times + 1, next: now + (PAUSES_MS[Math.min(times, PAUSES_MS.length - 1)] ?? 0) })
  }
  if (pass.failure === 'none' && Math.max(toSend.length, toFetch.length) > MOST_A_PASS) pass.isUnfinished = true
}

/** What stands on shared desks: its people get it from the desk, whoever brought it. */
export async function carryDeskFiles(pass: SyncPass): Promise<void> {
  if (pass.isCut) return
  const {
    status,
    hasCarried,
    isUnfinished,
    kept = [],
  } = await api.workspaceSync.carryDeskFiles({
    authorization: `Bearer ${pass.token}`,
  })
  for (const file of kept) tellKeptChanges(file)
  if (status !== 200) pass.noteFailure({ ok: false, status, json: null })
  if (hasCarried) pass.hasCarried = true
  if (isUnfinished) pass.isUnfinished = true
}
