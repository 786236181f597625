// Addresses at which other programs tell a widget something. What arrives reaches the windows that are open, and is kept
// until one of them has put it into its widget.
import { randomUUID } from 'node:crypto'
import { accountRoom, type Service } from '../context.ts'
import { type Routes, route } from '../http.ts'
import { listOf, text, wellFormed, wholeIn, words } from '../input.ts'
import { Reply } from '../reply.ts'
import { Refusal } from '../rights.ts'
import { hashToken, newToken } from '../secrets.ts'

const MOST = 256 * 2 ** 10
const PER_MINUTE = 60
/** Of one address. Whoever sends more is told to try again, so that nothing is lost in silence. */
const MOST_WAITING = 100
/** A page of what waits: each may hold 256 KB. */
const MOST_AT_ONCE = 20

export function routes({ query, limits, tell }: Service): Routes {
  return {
    'POST /webhooks': route({
      takes: { targetKind: words(40), targetId: words(), label: text(400) },
      needs: 'self',
      run: async ({ account, body }) => {
        const [id, token] = [randomUUID(), newToken()]
        await query('insert into hooks values ($1, $2, $3, $4, $5, $6, $7)', [
          id,
          hashToken(token),
          account,
          body.targetKind,
          body.targetId,
          body.label,
          Date.now(),
        ])
        return { ok: true, id, token }
      },
    }),
    'DELETE /webhooks/:hook': route({
      needs: ['write', 'hook', ({ params }) => params.hook ?? ''],
      run: async ({ params }) => {
        await query('delete from hooks where id = $1', [params.hook])
        return { ok: true }
      },
    }),
    /** The oldest first. `skip`: how many of them nobody can take here. */
    'GET /webhooks/deliveries': route({
      needs: 'self',
      run: async ({ account, search }) => {
        const deliveries = await query(
          `select d.id, h.target_kind as "targetKind", h.target_id as "targetId", d.payload, d.at::float8 as at
           from deliveries d join hooks h on h.id = d.hook where h.account = $1 order by d.at, d.id limit $2 offset $3`,
          [account, MOST_AT_ONCE, wholeIn(search, 'skip') ?? 0],
        )
        return { ok: true, deliveries }
      },
    }),
    'POST /webhooks/taken': route({
      takes: { ids: listOf(words(), MOST_WAITING) },
      needs: 'self',
      run: async ({ account, body }) => {
        await query('delete from deliveries where id = any($1) and hook in (select id from hooks where account = $2)', [body.ids, account])
        return { ok: true }
      },
    }),
    'POST /hook/:token': route({
      needs: 'nobody',
      run: async ({ params, request }) => {
        const [hook] = await query<{ id: string; account: string; kind: string; target: string; waiting: number }>(
          `select id, account, target_kind as kind, target_id as target,
           (select count(*)::int from deliveries where hook = hooks.id) as waiting from hooks where token = $1`,
          [hashToken(params.token ?? '')],
        )
        if (!hook) throw new Refusal(404, 'There is nothing here.')
        limits.request(`hook ${params.token}`, PER_MINUTE / 60, PER_MINUTE)
        const parts: Buffer[] = []
        let size = 0
        for await (const part of request.iterator({ destroyOnReturn: false })) {
          size += part.length
          if (size > MOST) throw new Refusal(413, 'A delivery holds at most 256 KB.')
          parts.push(part)
        }
        if (hook.waiting >= MOST_WAITING) throw new Refusal(503, 'Earlier deliveries have not been taken yet. Try again later.')
        const delivery = { id: randomUUID(), payload: wellFormed(Buffer.concat(parts).toString()), at: Date.now() }
        await query('insert into deliveries values ($1, $2, $3, $4)', [delivery.id, hook.id, delivery.payload, delivery.at])
        tell(accountRoom(hook.account), 'webhookReceived', { targetKind: hook.kind, targetId: hook.target, ...delivery })
        return new Reply(202, { 'content-type': 'application/json' }, '{"ok":true}')
      },
    }),
  }
}
