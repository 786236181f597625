// Where a text came through on its way into a widget. Wires and agents that it has passed do not run on it again.

/** Ids of widgets. */
export type Path = ReadonlySet<string>
export const fromUser: Path = new Set()

/** What a wire or an agent is writing now, so that the change it makes is known as its own. */
const written = new Map<string, { content?: string; path: Path }>()

/** Without `content`, whatever is written there meanwhile counts. */
export async function writeThrough<T>(id: string, path: Path, write: () => Promise<T>, content?: string): Promise<T> {
  const own = { content, path }
  written.set(id, own)
  try {
    return await write()
  } finally {
    if (written.get(id) === own) written.delete(id)
  }
}

export function pathOf(id: string, content: string): Path {
  const own = written.get(id)
  return own && (own.content === undefined || own.content === content) ? own.path : fromUser
}

/** An open editor may save what was written once more, in a form of its own. */
const SETTLES_MS = 5000
/** The core tells of a change a moment later, and of many one after the other. */
const MOST_LATE_MS = 60_000
interface Writing {
  recordId: string
  path: Path
  from: number
  to: number
}
let writings: readonly Writing[] = []

function noteWriting(writing: Writing): Writing {
  writings = [...writings.filter(({ to }) => to > Date.now() - MOST_LATE_MS), writing]
  return writing
}

/** The same for the table or document that a widget shows: its change comes back as one of every widget that shows it. */
export async function writeRecordThrough<T>(recordId: string, path: Path, write: () => Promise<T>): Promise<T> {
  const own = noteWriting({ recordId, path, from: Date.now(), to: Number.POSITIVE_INFINITY })
  try {
    return await write()
  } finally {
    own.to = Date.now() + SETTLES_MS
  }
}

/** It has just been written there by hand, as the path proposed. */
export function noteAccepted(recordId: string, path: Path) {
  noteWriting({ recordId, path, from: Date.now() - SETTLES_MS, to: Date.now() + SETTLES_MS })
}

export const pathOfRecord = (recordId: string, at: number): Path =>
  new Set(writings.flatMap((own) => (own.recordId === recordId && own.from <= at && at <= own.to ? [...own.path] : [])))
