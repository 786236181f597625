// Edits on their way to other windows. Those of wires and folder entries ("l:", "lfe:") are kept, since no row brings them.
import { perService } from '../context.ts'
import type { Thing } from '../rights.ts'

export const isKept = (partition: string) => /^(l|lfe):/.test(partition)

/** "w:desk:<root>", "n:org:<id>", "l:acct:<id>", "lfe:folder:<live document>": whose rights hold. */
export function thingOf(partition: string): [Thing, string] | null {
  const [, kind, id] = /^[a-z]+:(acct|org|desk|folder):(.+)$/.exec(partition) ?? []
  const things: Record<string, Thing> = { acct: 'account', org: 'org', desk: 'desk', folder: 'document' }
  const thing = things[kind ?? '']
  return thing && id ? [thing, id] : null
}
const PAGE = 1000

export const operationsOf = perService(({ query, bus, inBackground }) => ({
  /** The same operation sent again keeps its first number. */
  async keep(partition: string, id: string, event: string) {
    await query('select put_operation($1, $2, $3)', [partition, id, event])
    bus().publish(partition, 'news')
  },
  /**
   * Sends what is above `after`, now and from now on, in order and without a gap: whoever leaves can go on from the last number it saw.
   * Passed on as they come, the numbers of two processes would cross.
   */
  follow(partition: string, after: number, send: (events: string[]) => void) {
    let reading = false
    let isNews = false
    let left = false
    async function read() {
      isNews = true
      if (reading) return
      reading = true
      try {
        while (isNews && !left) {
          isNews = false
          const above = `select seq, event from operations where partition = $1 and seq > $2 order by seq limit ${PAGE}`
          const rows = await query<{ seq: number; event: string }>(above, [partition, after])
          after = rows.at(-1)?.seq ?? after
          if (rows.length === PAGE) isNews = true
          // The number is put into the text as it was sent.
          if (rows.length && !left) send(rows.map(({ seq, event }) => `${event.slice(0, -1)},"seq":${seq}}`))
        }
      } finally {
        reading = false
      }
    }
    const reader = { send: () => inBackground('operations', read()) }
    const leave = bus().join(partition, reader)
    reader.send()
    return () => {
      left = true
      leave()
    }
  },
}))
