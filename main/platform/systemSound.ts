// What this computer plays, offered as a microphone while somebody records a call in another program. Only on Linux.
import { execFile } from 'node:child_process'

const SOURCE = 'ombrix_system'
const DESCRIPTION = 'OmbrixSystemSound'
const LONGEST_WAIT_MS = 3000

/** null when there is no sound server, or it refuses. */
const ask = (...given: string[]): Promise<string | null> =>
  new Promise((done) => execFile('pactl', given, { timeout: LONGEST_WAIT_MS }, (error, output) => done(error ? null : output.trim())))

let loaded: string | null = null

export async function offerSound(): Promise<boolean> {
  if (process.platform !== 'linux') return false
  if (loaded) return true
  // One that a crash has left behind.
  for (const line of (await ask('list', 'short', 'modules'))?.split('\n') ?? []) {
    const [id = ''] = line.split('\t')
    if (line.includes(`source_name=${SOURCE}`)) await ask('unload-module', id)
  }
  const properties = `source_properties=device.description=${DESCRIPTION}`
  loaded = await ask('load-module', 'module-remap-source', 'master=@DEFAULT_MONITOR@', `source_name=${SOURCE}`, properties)
  return loaded !== null
}

export async function withdrawSound(): Promise<void> {
  const id = loaded
  loaded = null
  if (id) await ask('unload-module', id)
}
