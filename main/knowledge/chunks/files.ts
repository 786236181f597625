// Stored files in the index of passages. Their words are dear to get, so the ledger remembers each version that was read.
import type { IndexableFile } from '../../../shared/records/file.ts'
import { getIndexableFile, listIndexableFiles } from '../../db/files.ts'
import { getActiveOrgId, getMeta, setMeta } from '../../db/session.ts'
import { sqlValue } from '../../db/statements.ts'
import { FAR } from '../content/index.ts'
import { extractFileText, isFailureText, isReadableFile } from '../files/index.ts'
import { CHUNK_PARAMS_VERSION } from './passages.ts'
import { attempt, inSlices, type Work } from './queue.ts'
import { indexSource, ledgerDelete, ledgerGet, ledgerPut, removeSource } from './store.ts'

export const FILE_MAX_BYTES = 15 * 1024 * 1024
export const FILE_SWEEP_BATCH = 40

const fileVersionHash = ({ sizeBytes, updatedAt }: IndexableFile): string => `${CHUNK_PARAMS_VERSION}:${sizeBytes}:${updatedAt}`

const write = (name: string, work: Work) => inSlices(() => attempt(name, work))

/** A file that cannot be read is not tried again until it changes. */
export async function indexFileChunks(fileId: string, { force = false }: { force?: boolean } = {}): Promise<void> {
  const file = getIndexableFile(fileId)
  if (!file) return forget(fileId)
  const hash = fileVersionHash(file)
  if (!isReadableFile(file.ext) || (!force && ledgerGet('file', fileId) === hash)) return
  const orgId = getActiveOrgId()
  const text = file.sizeBytes > FILE_MAX_BYTES ? '' : ((await extractFileText(fileId, FAR.chars)) ?? '').trim()
  await write(`file ${fileId}`, function* () {
    const words = isFailureText(text) ? '' : text
    const sourceKind = file.ext.replace(/^\./, '').toLowerCase() || 'file'
    const source = { sourceType: 'file', sourceId: fileId, title: file.name, text: words, sourceKind, orgId } as const
    ledgerPut('file', fileId, orgId, hash, yield* indexSource({ ...source, updatedAt: file.updatedAt }))
  })
}

const forget = (fileId: string) =>
  write(`file ${fileId}`, function* () {
    yield* removeSource('file', fileId)
    ledgerDelete('file', fileId)
  })

/** Earlier releases read so much of each. */
const READ_ONCE = 12_000
const READ_FAR = 'chunk_files_read_far'
const cutFiles = (): ReadonlySet<string> =>
  new Set(
    getMeta(READ_FAR)
      ? []
      : sqlValue<[number, number], string>(
          "SELECT source_id FROM zv_chunks WHERE source_type = 'file' GROUP BY source_id HAVING sum(length(text)) BETWEEN ? AND ?",
        ).all(0.9 * READ_ONCE, READ_ONCE),
  )

export async function sweepFileChunks(): Promise<{ indexed: number; removed: number; deferred: number }> {
  const live = listIndexableFiles()
  const cut = cutFiles()
  const isStale = (file: IndexableFile) => cut.has(file.id) || ledgerGet('file', file.id) !== fileVersionHash(file)
  const stale = live.filter((file) => isReadableFile(file.ext) && isStale(file))
  const now = stale.slice(0, FILE_SWEEP_BATCH)
  for (const { id } of now) await indexFileChunks(id, { force: cut.has(id) })
  if (now.length === stale.length) setMeta(READ_FAR, '1')
  const here = new Set(live.map(({ id }) => id))
  const known = sqlValue<[string], string>("SELECT source_id FROM zv_chunk_ledger WHERE source_type = 'file' AND org_id = ?")
  const gone = known.all(getActiveOrgId()).filter((id) => !here.has(id))
  for (const id of gone) await forget(id)
  return { indexed: now.length, removed: gone.length, deferred: stale.length - now.length }
}
