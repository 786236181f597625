// Office files are read and written in a process of their own: one that somebody made may unpack to anything, and a long one takes
// seconds. It is not the one that reads for the search, for which nobody should have to wait.
import { getFile } from '../db/files.ts'
import { FILE_MS } from '../knowledge/files/index.ts'
import { readerProcess } from '../readerProcess.ts'

const ask = readerProcess('documents', 'Office files', FILE_MS)

/** The answer's part of that name. Fails with the reason. */
export async function askForOffice<T>(part: string, request: object): Promise<T> {
  const answer = await ask(request)
  if (answer[part] === undefined) throw new Error(String(answer.error ?? 'it could not be read to its end'))
  return answer[part] as T
}

/** Where the stored files lie, by their id. */
export function placesOf(ids: Iterable<string>): Record<string, string> {
  const places: Record<string, string> = {}
  for (const id of new Set(ids)) {
    const path = getFile(id)?.storedPath
    if (path) places[id] = path
  }
  return places
}
