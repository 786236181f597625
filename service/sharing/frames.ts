// Single edits as they run ahead of the rows.
import { isObject } from '../../shared/records/common.ts'
import type { Service } from '../context.ts'
import { maybe, reader, text, whole } from '../input.ts'
import { actionsOf } from '../rights.ts'
import { type Frames, frame, frameText } from '../sockets.ts'
import { isKept, operationsOf, thingOf } from './operations.ts'

const MOST_EVENT = 2 ** 20

export function frames(service: Service): Frames {
  const operations = operationsOf(service)
  const edit = reader((value) => {
    const { seq: _, ...event } = isObject(value) ? value : {}
    return event
  })
  return {
    crdtJoin: frame({ partitionKey: text(), after: maybe(whole) }, async (window, { partitionKey, after = 0 }) => {
      const thing = thingOf(partitionKey)
      const actions = thing && (await actionsOf(service.query, window.account, ...thing))
      if (!actions?.includes('read')) return
      const mayWrite = actions.includes('write')
      if (!isKept(partitionKey)) return window.enter(partitionKey, mayWrite)
      const send = (events: string[]) =>
        window.send(`{"type":"crdtSync","payload":{"partitionKey":${JSON.stringify(partitionKey)},"events":[${events.join(',')}]}}`)
      // Joined again it is read again: the window asks because it may have missed something.
      window.leave(partitionKey)
      window.enter(partitionKey, mayWrite, () => operations.follow(partitionKey, after, send))
    }),
    crdtPush: frame({ event: edit }, async (window, { event }) => {
      const partition = text().read(event.partitionKey, 'partitionKey')
      if (!window.mayWrite(partition) || !text().read(event.actor, 'actor').startsWith(`${window.account}:`)) return
      const said = JSON.stringify(event)
      if (said.length > MOST_EVENT) return
      if (isKept(partition)) await operations.keep(partition, text().read(event.id, 'id'), said)
      else service.bus().publish(partition, frameText('crdtEvent', { event }), { except: window })
    }),
    crdtLeave: frame({ partitionKey: text() }, (window, { partitionKey }) => window.leave(partitionKey)),
  }
}
