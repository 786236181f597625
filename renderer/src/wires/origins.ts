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
