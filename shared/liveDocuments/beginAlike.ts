// Two people may begin the same thing at the same moment: write the first word into a shape, add the first further page. Were it two
// things, one would take the other's place with all that stands in it. Made in the name of what it stands in, both are one and the same.
import type * as Y from 'yjs'

/** A number that depends on every sign of the text (FNV-1a). */
function numberOf(text: string): number {
  let hash = 0x811c9dc5
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193)
  return hash >>> 0
}

/** `content`: what the value is made of. This is no step that undo could take back: others may have gone on in it by then. */
export function beginAlike(map: Y.Map<unknown>, key: string, value: unknown, content: unknown): void {
  const { doc } = map
  if (!doc) return
  const idOf = (item: { id: { client: number; clock: number } } | null | undefined) => item && [item.id.client, item.id.clock]
  const own = doc.clientID
  doc.clientID = numberOf(JSON.stringify([idOf(map._item), key, idOf(map._map.get(key)), content]))
  try {
    doc.transact(() => void map.set(key, value), 'begun')
  } finally {
    doc.clientID = own
  }
}
