// Files that the user opened from outside, of the workspace's own format or of office programs: kept until the window takes them.
import { open } from 'node:fs/promises'
import { basename } from 'node:path'
import { type OpenedFile, ombrixFiles } from '../../bridge/families/ombrixFiles.ts'
import { officeDocType } from '../../shared/officeFiles.ts'
import { hasWidgetFileExtension } from '../../shared/widgetFileTypes.ts'
import { tellWindows } from '../calls/events.ts'

export const OMBRIX_FILE_MAX_BYTES = 64 * 1024 * 1024
let waiting: string[] = []

export const isOpenableFile = (path: string): boolean => hasWidgetFileExtension(basename(path).trim()) || officeDocType(path) !== null

export function openFiles(paths: readonly string[]): void {
  waiting.push(...paths)
  if (waiting.length) tellWindows(ombrixFiles.onOpened, waiting.length)
}

export async function takeOpenedFiles(): Promise<OpenedFile[]> {
  const paths = waiting
  waiting = []
  return Promise.all(paths.map(readOne))
}

async function readOne(path: string): Promise<OpenedFile> {
  const name = basename(path)
  // Their reader has limits of its own.
  if (officeDocType(name)) return { name, path }
  try {
    const file = await open(path, 'r')
    try {
      const state = await file.stat()
      if (!state.isFile()) return { name, error: 'it is not a file' }
      if (state.size > OMBRIX_FILE_MAX_BYTES) return { name, error: 'it is larger than 64 MB' }
      return { name, text: await file.readFile('utf8') }
    } finally {
      await file.close()
    }
  } catch (error) {
    const folder = error instanceof Error && 'code' in error && error.code === 'EISDIR'
    return { name, error: folder ? 'it is not a file' : 'it could not be read' }
  }
}
