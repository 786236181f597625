// Puts the bytes of a desk's files into its bundle, the small ones first, as far as a link can carry them.
import {
  type BundleRow,
  type CarriedFile,
  type DeskBundle,
  OMITTED_AT_LIMIT,
  OMITTED_FOR_SIZE,
  OMITTED_NOT_HERE,
  type OmittedFile,
} from '../../shared/sharing/bundle.ts'
import { FALLBACK_FILE_TYPE } from '../../shared/sharing/bundledFileTypes.ts'
import { LINK_SHARE_LIMIT_WORDS, linkMegabytes } from '../../shared/sharing/linkSize.ts'
import { fileBlobs } from '../db/files.ts'
import { base64Length, bodyBytes, elementBytes } from './bundleSize.ts'

const LONGEST_REASON = [OMITTED_FOR_SIZE, OMITTED_AT_LIMIT, OMITTED_NOT_HERE].reduce((longest, one) =>
  one.length > longest.length ? one : longest,
)
export interface Limits {
  /** Of all files, as they are on the disk. */
  maxBytes: number
  maxBodyBytes: number
}
interface Candidate {
  id: string
  name: string
  ext: string
  mimeType: string
  sizeBytes: number
  reservation: number
}

function candidateOf(row: BundleRow): Candidate {
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const id = text(row.id)
  const name = text(row.display_name) || text(row.original_name) || id
  // What its mention would take if it had to stay behind.
  const reservation = elementBytes({ id, name, sizeBytes: Number.MAX_SAFE_INTEGER, why: LONGEST_REASON })
  const mimeType = text(row.mime_type) || FALLBACK_FILE_TYPE
  return { id, name, ext: text(row.ext), mimeType, sizeBytes: Number(row.size_bytes) || 0, reservation }
}
const costOf = ({ id, ext, mimeType }: Candidate, sizeBytes: number) =>
  elementBytes({ id, ext, mimeType, sizeBytes, data: '' }) + base64Length(sizeBytes)

const tooLarge = (bytes: number, budget: number) =>
  `This desk is too large to send as a link, even without its files: the rest of it comes to ${linkMegabytes(bytes)}, more than the ${linkMegabytes(budget)} of desk a link can carry (${LINK_SHARE_LIMIT_WORDS} in all). Move some of it to another desk and try again.`

export async function carryFiles(bundle: DeskBundle, { maxBytes, maxBodyBytes }: Limits): Promise<void> {
  const files = bundle.tables.zv_files.map(candidateOf).sort((one, other) => one.sizeBytes - other.sizeBytes)
  bundle.counts.fileBytes = Number.MAX_SAFE_INTEGER
  let body = bodyBytes(bundle) + files.reduce((sum, { reservation }) => sum + reservation, 0)
  bundle.counts.fileBytes = 0
  if (body > maxBodyBytes) throw new Error(tooLarge(body, maxBodyBytes))

  let total = 0
  const omit = ({ id, name }: Candidate, sizeBytes: number, why: string) => {
    const omitted: OmittedFile = { id, name, sizeBytes, why }
    bundle.filesOmitted.push(omitted)
    body += elementBytes(omitted)
  }
  for (const file of files) {
    body -= file.reservation
    const obstacle = (size: number) => {
      if (total + size > maxBytes) return OMITTED_AT_LIMIT
      return body + costOf(file, size) > maxBodyBytes ? OMITTED_FOR_SIZE : null
    }
    const atOnce = obstacle(file.sizeBytes)
    if (atOnce) {
      omit(file, file.sizeBytes, atOnce)
      continue
    }
    const bytes = await fileBlobs.read(file.id, file.ext)
    if (!bytes) {
      omit(file, file.sizeBytes, OMITTED_NOT_HERE)
      continue
    }
    const late = obstacle(bytes.length)
    if (late) {
      omit(file, bytes.length, late)
      continue
    }
    const { id, ext, mimeType } = file
    bundle.files.push({ id, ext, mimeType, sizeBytes: bytes.length, data: Buffer.from(bytes).toString('base64') })
    body += costOf(file, bytes.length)
    total += bytes.length
  }
  bundle.counts.fileBytes = total
  trim(bundle, maxBodyBytes, new Map(files.map(({ id, name }) => [id, name])))
}

/** The sums above are exact; this holds if ever they are not. */
function trim(bundle: DeskBundle, maxBodyBytes: number, names: ReadonlyMap<string, string>): void {
  while (bodyBytes(bundle) > maxBodyBytes) {
    const largest = bundle.files.reduce<CarriedFile | null>((most, file) => (most && most.sizeBytes >= file.sizeBytes ? most : file), null)
    if (!largest) throw new Error(`This desk is too large to send as a link: a link can carry at most ${LINK_SHARE_LIMIT_WORDS}.`)
    bundle.files.splice(bundle.files.indexOf(largest), 1)
    bundle.counts.fileBytes -= largest.sizeBytes
    const { id, sizeBytes } = largest
    bundle.filesOmitted.push({ id, name: names.get(id) ?? id, sizeBytes, why: OMITTED_FOR_SIZE })
  }
}
