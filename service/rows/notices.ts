// Tells windows that rows of an organisation or a shared desk have changed, a few times a second at most.
import { perService } from '../context.ts'
import { frameText } from '../sockets.ts'

const PAUSE = 300

export const noticesOf = perService(({ query, bus, inBackground }) => {
  const waiting = new Map<string, string | null>()

  async function tell(scope: string) {
    const session = waiting.get(scope) ?? undefined
    waiting.delete(scope)
    const [kind, id] = [scope.slice(0, scope.indexOf(':')), scope.slice(scope.indexOf(':') + 1)]
    const people =
      kind === 'org'
        ? await query<{ account: string }>(`select account from members where org = $1 and role <> 'guest'`, [id])
        : await query<{ account: string }>('select account from desk_people where root = $1', [id])
    const frame = kind === 'org' ? frameText('orgWorkspaceChanged', { orgId: id }) : frameText('sharedWorkspaceChanged', { rootId: id })
    const rooms = people.map(({ account }) => `account:${account}`)
    bus().publish(rooms, frame, { session })
  }
  return {
    /** The device that wrote needs no notice, unless others wrote at the same time. */
    changed(scope: string, session: string) {
      const known = waiting.get(scope)
      if (known === undefined) setTimeout(() => inBackground('notices', tell(scope)), PAUSE)
      waiting.set(scope, known === undefined || known === session ? session : null)
    },
  }
})
