// Looks at the room's folder and its files before anything is copied. Nothing outside the folder is ever read.
import { execFile } from 'node:child_process'
import { lstat, realpath, stat } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { promisify } from 'node:util'
import type { WhyLeftOut } from './plan.ts'

const SF_DATALESS = 0x40000000
const FLAGS_WAIT_MS = 5000

export function whyFor(error: unknown): 'gone' | 'denied' | 'unreadable' {
  const { code } = error as NodeJS.ErrnoException
  if (code === 'ENOENT' || code === 'ENOTDIR') return 'gone'
  return code === 'EACCES' || code === 'EPERM' ? 'denied' : 'unreadable'
}

export async function checkRoomFolder(
  folder: string,
): Promise<{ ok: true; real: string } | { ok: false; why: ReturnType<typeof whyFor> | 'not-a-folder' }> {
  try {
    const real = await realpath(folder)
    return (await stat(real)).isDirectory() ? { ok: true, real } : { ok: false, why: 'not-a-folder' }
  } catch (error) {
    return { ok: false, why: whyFor(error) }
  }
}

type Stated = { size: number; blocks: number }
export type DatalessTest = (path: string, state: Stated) => Promise<boolean>
/** Whether the bytes lie in the cloud only: to read them would be to download them. */
export const isDataless: DatalessTest = async (path, { size, blocks }) => {
  if (process.platform !== 'darwin' || size === 0 || blocks > 0) return false
  try {
    const { stdout } = await promisify(execFile)('/usr/bin/stat', ['-f', '%Xf', path], { timeout: FLAGS_WAIT_MS })
    const flags = Number.parseInt(stdout.trim(), 16)
    return Number.isNaN(flags) || (flags & SF_DATALESS) !== 0
  } catch {
    return true
  }
}

export async function checkRoomFile(
  real: string,
  name: string,
  dataless: DatalessTest = isDataless,
): Promise<{ ok: true; path: string; size: number } | { ok: false; why: WhyLeftOut }> {
  if (!name || /[/\0]/.test(name) || name === '.' || name === '..') return { ok: false, why: 'outside' }
  try {
    let path = join(real, name)
    if ((await lstat(path)).isSymbolicLink()) {
      path = await realpath(path)
      if (!path.startsWith(real + sep)) return { ok: false, why: 'outside' }
    }
    const state = await stat(path)
    if (!state.isFile()) return { ok: false, why: 'not-a-file' }
    return (await dataless(path, state)) ? { ok: false, why: 'in-cloud' } : { ok: true, path, size: state.size }
  } catch (error) {
    return { ok: false, why: whyFor(error) }
  }
}
