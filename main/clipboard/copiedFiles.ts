// Finds the files that the system's file manager has put on the clipboard, and reads them.
import { readFile, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { choosePastedFiles, type PastedFiles, type SkippedFile } from '../../shared/pastedFiles.ts'
import { fileStoreMimeFromExt } from '../db/files.ts'
import { platform } from '../platform/contract.ts'

const MOST_OF_LIST = 4 * 1024 * 1024

/** Names ended by a zero, up to the first empty one. */
const untilEmpty = (names: string[]) => names.slice(0, names.indexOf('') < 0 ? names.length : names.indexOf(''))

/** The list of files as Windows keeps it: a header that says where the list begins and how it is written. */
export function dropFilesPaths(bytes: Uint8Array): string[] {
  if (bytes.length < 20) return []
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  const offset = data.readUInt32LE(0)
  if (offset < 20 || offset >= data.length) return []
  return untilEmpty(data.toString(data.readUInt32LE(16) ? 'utf16le' : 'latin1', offset).split('\0'))
}

/** A list of addresses, one a line; other schemes than file are left out. */
export function uriListPaths(text: string): string[] {
  const paths = text.split(/\r?\n/).flatMap((line) => {
    if (!/^file:\/\//i.test(line)) return []
    try {
      return [fileURLToPath(line.trim())]
    } catch {
      return []
    }
  })
  return [...new Set(paths)]
}

const macPaths = (text: string) => [...text.matchAll(/<string>([^<]*)<\/string>/g)].map((match) => match[1] ?? '')

/** In this order: what every system writes first, then the raw forms of single systems. */
const readers: Readonly<Record<string, (bytes: Uint8Array) => string[]>> = {
  'text/uri-list': (bytes) => uriListPaths(Buffer.from(bytes).toString()),
  'x-special/gnome-copied-files': (bytes) => uriListPaths(Buffer.from(bytes).toString()),
  NSFilenamesPboardType: (bytes) => macPaths(Buffer.from(bytes).toString()),
  CF_HDROP: dropFilesPaths,
  FileNameW: (bytes) => [Buffer.from(bytes).toString('utf16le').replace(/\0+$/, '')].filter(Boolean),
}

export async function copiedFilePaths(): Promise<string[]> {
  try {
    const { clipboard } = platform()
    const forms = await clipboard.forms()
    for (const [form, read] of Object.entries(readers)) {
      // Browsers wrap the system's own name into one of theirs.
      const type = forms.find((one) => one === form || one.includes(`"${form}"`))
      const bytes = type && (await clipboard.read(type, MOST_OF_LIST))
      const paths = bytes ? read(bytes) : []
      if (paths.length) return paths
    }
  } catch (error) {
    console.warn('[clipboard] could not be read:', error)
  }
  return []
}

export async function readCopiedFiles(paths: readonly string[]): Promise<PastedFiles> {
  const failed: SkippedFile[] = []
  const copied: { name: string; path: string; size: number | null }[] = []
  for (const path of paths) {
    const name = basename(path)
    try {
      const state = await stat(path)
      copied.push({ name, path, size: state.isFile() ? state.size : null })
    } catch (error) {
      failed.push({ name, reason: (error as Error).message })
    }
  }
  const { taken, skipped } = choosePastedFiles(copied)
  const files: PastedFiles['files'] = []
  for (const { name, path } of taken) {
    try {
      files.push({ name, mimeType: fileStoreMimeFromExt(extname(path)), bytes: await readFile(path) })
    } catch (error) {
      failed.push({ name, reason: (error as Error).message })
    }
  }
  return { files, skipped: [...failed, ...skipped] }
}
