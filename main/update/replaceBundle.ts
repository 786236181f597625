// Replaces the application where it stands, as macOS wants it: the released archive holds a whole new bundle.
import { execFile } from 'node:child_process'
import { access, mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { keepModelsOfBundle } from '../ai/models/index.ts'

const run = promisify(execFile)
const unpack = (archive: string, folder: string): Promise<unknown> => run('/usr/bin/ditto', ['-x', '-k', archive, folder])
const quoted = (path: string) => `'${path.replaceAll("'", `'\\''`)}'`

/**
 * Gives a program that puts the new bundle in the place of the old one and opens it. It has to run when this process has ended, which
 * still needs its own files until then. The old bundle comes back when the new one does not get there.
 */
export async function prepareBundle(
  archive: string,
  executable: string,
  unpackInto = unpack,
  keepModels = keepModelsOfBundle,
): Promise<string> {
  const end = executable.indexOf('.app/')
  if (end < 0) throw new Error('This copy cannot be replaced in place. Download the new version instead.')
  const bundle = executable.slice(0, end + '.app'.length)
  // Beside the old bundle, since a folder cannot be renamed onto another disk.
  const folder = join(dirname(bundle), `.${basename(bundle)}-update`)
  try {
    await rm(folder, { recursive: true, force: true })
    await mkdir(folder)
    await unpackInto(archive, folder)
    const name = (await readdir(folder)).find((entry) => entry.endsWith('.app'))
    if (!name) throw new Error('The download holds no application.')
    await access(join(folder, name, executable.slice(bundle.length))).catch(() => {
      throw new Error('The download holds another application.')
    })
    await keepModels(bundle, join(folder, name))
    const [old, former, fresh] = [bundle, join(folder, 'former'), join(folder, name)].map(quoted)
    const program = join(folder, 'install')
    const lines = [
      '#!/bin/sh',
      `mv ${old} ${former} && { mv ${fresh} ${old} || mv ${former} ${old}; }`,
      `rm -rf ${quoted(folder)}`,
      `open -n ${old}`,
    ]
    await writeFile(program, `${lines.join('\n')}\n`, { mode: 0o700 })
    return program
  } catch (fault) {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
    throw fault
  }
}
