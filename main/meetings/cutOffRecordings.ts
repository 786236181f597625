// Notes that are spoken: each grows in a file of its own until the window has kept it. What is left at the next start was cut off.
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { CutOffRecording, RecordedPart } from '../../bridge/families/recordings.ts'
import { withLength } from '../../shared/meetings/webmLength.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { ingestFromBuffer } from '../db/files.ts'
import { userDataPath } from '../db/userData.ts'
import { writeWhole } from '../export/saveFile.ts'
import { writeAt } from './audio.ts'

/** Any other text could lead out of the folder. */
const ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i
const folder = () => userDataPath('recordings')
function pathsOf(id: string): { sound: string; about: string } {
  if (!ID.test(id)) throw new Error('That recording is not known.')
  return { sound: join(folder(), `${id}.webm`), about: join(folder(), `${id}.json`) }
}

export async function growRecording({ id, widgetId, mimeType, lengthMs, at, bytes }: RecordedPart): Promise<void> {
  const { sound, about } = pathsOf(id)
  if (!(bytes instanceof Uint8Array)) throw new Error('That recording could not be read.')
  await mkdir(folder(), { recursive: true, mode: 0o700 })
  await writeAt(sound, bytes, at)
  await writeWhole(about, JSON.stringify({ widgetId, mimeType, lengthMs }))
}

export async function forgetRecording(id: string): Promise<void> {
  for (const path of Object.values(pathsOf(id))) await rm(path, { force: true })
}

export async function takeCutOffRecordings(own: unknown): Promise<CutOffRecording[]> {
  const names = await readdir(folder()).catch(() => [])
  const taken: CutOffRecording[] = []
  for (const id of names.flatMap((name) => (name.endsWith('.webm') ? name.slice(0, -'.webm'.length) : []))) {
    if (Array.isArray(own) && own.includes(id)) continue
    try {
      const { sound, about } = pathsOf(id)
      const told = parseJson(await readFile(about, 'utf8').catch(() => ''))
      const { widgetId, mimeType, lengthMs } = isObject(told) ? told : {}
      const type = typeof mimeType === 'string' ? mimeType : 'audio/webm'
      const bytes = withLength(new Uint8Array(await readFile(sound)), Number(lengthMs) || 0)
      const file = bytes.length
        ? await ingestFromBuffer({ buffer: bytes, originalName: `recording-${Date.now()}.webm`, mimeType: type })
        : null
      await forgetRecording(id)
      if (file) taken.push({ fileId: file.id, widgetId: typeof widgetId === 'string' ? widgetId : null })
    } catch (error) {
      console.error('[recordings] one that was cut off stays where it is:', error)
    }
  }
  return taken
}
