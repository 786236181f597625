// Replaces the application where it stands, as macOS wants it: the released archive holds a whole new bundle.
import { execFile } from 'node:child_process'
import { access, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)
const unpack = (archive: string, folder: string): Promise<unknown> => run('/usr/bin/ditto', ['-x', '-k', archive, folder])

/** Gives the program to start. The running bundle stays until the new one is in its place, and comes back when that fails. */
export async function replaceBundle(archive: string, executable: string, unpackInto = unpack): Promise<string> {
  const end = executable.indexOf('.app/')
  if (end < 0) throw new Error('This copy cannot be replaced in place. Download the new version instead.')
  const bundle = executable.slice(0, end + '.app'.length)
  // Beside the old bundle, since a folder cannot be renamed onto another disk.
  const fresh = join(dirname(bundle), `.${basename(bundle)}-new`)
  const former = join(dirname(bundle), `.${basename(bundle)}-old`)
  try {
    for (const left of [fresh, former]) await rm(left, { recursive: true, force: true })
    await mkdir(fresh)
    await unpackInto(archive, fresh)
    const name = (await readdir(fresh)).find((entry) => entry.endsWith('.app'))
    const program = executable.slice(bundle.length)
    if (!name) throw new Error('The download holds no application.')
    await access(join(fresh, name, program)).catch(() => {
      throw new Error('The download holds another application.')
    })
    await rename(bundle, former)
    try {
      await rename(join(fresh, name), bundle)
    } catch (fault) {
      await rename(former, bundle)
      throw fault
    }
    await rm(former, { recursive: true, force: true })
    return executable
  } finally {
    await rm(fresh, { recursive: true, force: true }).catch(() => {})
  }
}
