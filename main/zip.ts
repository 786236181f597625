// The one reader of foreign archives. It unpacks into memory only what the
// caller wants, and refuses an archive that is larger than the caller can bear:
// both the sizes it declares and what really comes out are watched.
import { crc32 } from 'node:zlib'
import { type Entry, fromBufferPromise, openPromise, type ZipFile } from 'yauzl'

export interface ZipLimits {
  /** How many files and folders the archive may list, wanted or not. */
  entries: number
  nameLength: number
  /** Unpacked bytes of one wanted file, and of all of them. */
  entryBytes: number
  totalBytes: number
}

export type ZipAnswer = { ok: true; files: Map<string, Uint8Array> } | { ok: false; error: string }

const MB = 1024 * 1024
export const ZIP_LIMITS: ZipLimits = { entries: 10_000, nameLength: 1_000, entryBytes: 64 * MB, totalBytes: 128 * MB }

class Refusal extends Error {}

/**
 * The wanted files of an archive, given as bytes or as a path, by their names ("a/b.xml").
 * Never rejects: what is wrong with the archive comes back as a sentence.
 */
export async function readZip(
  archive: Uint8Array | string,
  wanted: (name: string) => boolean,
  limits: Partial<ZipLimits> = {},
): Promise<ZipAnswer> {
  let zip: ZipFile | undefined
  try {
    zip = typeof archive === 'string' ? await openPromise(archive, { autoClose: false }) : await fromBufferPromise(asBuffer(archive))
    return { ok: true, files: await readEntries(zip, wanted, { ...ZIP_LIMITS, ...limits }) }
  } catch (fault) {
    return { ok: false, error: explain(fault) }
  } finally {
    if (zip?.isOpen) zip.close()
  }
}

const asBuffer = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)

async function readEntries(zip: ZipFile, wanted: (name: string) => boolean, limits: ZipLimits): Promise<Map<string, Uint8Array>> {
  if (zip.entryCount > limits.entries) {
    throw new Refusal(`The archive holds ${zip.entryCount} files; at most ${limits.entries} can be opened.`)
  }
  const chosen: Entry[] = []
  let total = 0
  for await (const entry of zip.eachEntry()) {
    const name = entry.fileName
    if (name.length > limits.nameLength) throw new Refusal('The archive holds a file with an overlong name.')
    if (name.endsWith('/') || !wanted(name)) continue
    if (entry.isEncrypted()) throw new Refusal('The archive is protected with a password.')
    if (entry.uncompressedSize > limits.entryBytes) throw tooLarge(`"${name}" in the archive`, limits.entryBytes)
    total += entry.uncompressedSize
    if (total > limits.totalBytes) throw tooLarge('The unpacked archive', limits.totalBytes)
    chosen.push(entry)
  }
  const files = new Map<string, Uint8Array>()
  for (const entry of chosen) files.set(entry.fileName, await readEntry(zip, entry))
  return files
}

async function readEntry(zip: ZipFile, entry: Entry): Promise<Uint8Array> {
  const bytes = new Uint8Array(entry.uncompressedSize)
  let at = 0
  // The stream fails by itself when more or fewer bytes come out than the entry declares.
  for await (const chunk of await zip.openReadStreamPromise(entry)) {
    bytes.set(chunk as Uint8Array, at)
    at += (chunk as Uint8Array).length
  }
  if (crc32(bytes) !== entry.crc32) throw new Refusal(`"${entry.fileName}" in the archive is damaged.`)
  return bytes
}

const tooLarge = (what: string, most: number) =>
  new Refusal(`${what} is larger than ${Math.round(most / MB) || '1'} MB and was not opened.`)

function explain(fault: unknown): string {
  if (fault instanceof Refusal) return fault.message
  const code = (fault as NodeJS.ErrnoException).code
  if (code === 'ENOENT') return 'The file is not there any more.'
  const reason = fault instanceof Error ? fault.message : String(fault)
  if (/end of central directory|not a zip/i.test(reason)) return 'The file is not an archive, or it is incomplete.'
  return `The archive is damaged (${reason}).`
}
