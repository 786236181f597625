// Office files are read and written in a process of their own: one that somebody made may unpack to anything, and a long one takes
// seconds. It is not the one that reads for the search, for which nobody should have to wait.
import { readFile } from 'node:fs/promises'
import { ReadyJson } from '../../bridge/wire.ts'
import { getFile } from '../db/files.ts'
import { FILE_MS } from '../knowledge/files/index.ts'
import { readerProcess } from '../readerProcess.ts'
import { drawPicture } from './render/drawPicture.ts'

const read = readerProcess('documents', 'Office files', FILE_MS)
/** Another one, so that nobody's own work waits behind a file from elsewhere. */
const write = readerProcess('documents', 'Office files, written', FILE_MS)

interface OfficeRequest {
  kind: string
  [more: string]: unknown
}

/** The answer's part of that name. Fails with the reason. */
export async function askForOffice<T>(part: string, request: OfficeRequest): Promise<T> {
  const answer = await (request.kind.endsWith('-write') ? write : read)(request)
  if (answer.fault) console.error(`[office] ${request.kind}: ${answer.fault}`)
  if (answer[part] === undefined) throw new Error(String(answer.error ?? 'it could not be read to its end'))
  return answer[part] as T
}

/** What a file holds, for the page: the process makes the text that travels, and nothing of it is read here. `about` goes before it. */
export async function readForPage(request: OfficeRequest, about: object = {}): Promise<ReadyJson> {
  const json = await askForOffice<Uint8Array>('json', request)
  const head = JSON.stringify(about).slice(0, -1)
  return new ReadyJson(head === '{' ? [json] : [`${head},`, json.subarray(1)])
}

/** Where the stored pictures lie, by their id, or what is to be seen of them where the office process can't tell. */
export async function picturesOf(ids: Iterable<string>): Promise<Record<string, string | Uint8Array>> {
  const found: Record<string, string | Uint8Array> = {}
  for (const id of new Set(ids)) {
    const { storedPath: path, ext } = getFile(id) ?? {}
    if (path) found[id] = (ext === '.svg' && (await readFile(path).then(drawPicture, () => null))) || path
  }
  return found
}
