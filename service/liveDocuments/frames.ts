// The shared document itself: updates, cursors, and what a joining window has missed.
import type { Service } from '../context.ts'
import { maybe, raw, text, whole } from '../input.ts'
import { actionsOf } from '../rights.ts'
import { type Frames, frame } from '../sockets.ts'
import { documentRoom } from './documents.ts'
import { updatesOf } from './updates.ts'

const MOST_AWARENESS = 16 * 2 ** 10

export function frames(service: Service): Frames {
  const updates = updatesOf(service)
  const docId = text()
  return {
    yjsJoin: frame({ docId }, async (window, asked) => {
      const actions = await actionsOf(service.query, window.account, 'document', asked.docId)
      if (!actions?.includes('read')) return
      // In the room first, then what is kept: an update between the two comes twice, never not at all.
      window.enter(documentRoom(asked.docId), actions.includes('write'))
      window.tell('yjsSync', { docId: asked.docId, updates: await updates.list(asked.docId) })
    }),
    yjsUpdate: frame({ docId, update: raw, number: maybe(whole) }, (window, { docId: id, update, number }, said) => {
      const room = documentRoom(id)
      if (!window.mayWrite(room)) return
      // Not awaited, so that many are kept at once; they stay in order.
      window.during(
        updates.keep(id, Buffer.from(update, 'base64')).then(
          () => {
            service.bus().publish(room, said, { except: window })
            if (number !== undefined) window.tell('yjsKept', { docId: id, number })
          },
          // The window comes back and sends its whole document.
          () => window.end(1011),
        ),
      )
    }),
    yjsAwareness: frame({ docId, update: raw }, (window, { docId: id, update }, said) => {
      if (window.isIn(documentRoom(id)) && update.length <= MOST_AWARENESS)
        service.bus().publish(documentRoom(id), said, { except: window })
    }),
    yjsLeave: frame({ docId }, (window, { docId: id }) => window.leave(documentRoom(id))),
  }
}
