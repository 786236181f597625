// Addresses at which other programs tell a widget something. What arrives reaches the windows that are open, and is not kept.
import { randomUUID } from 'node:crypto'
import { accountRoom, type Service } from '../context.ts'
import { Reply, type Routes, route } from '../http.ts'
import { text, words } from '../input.ts'
import { Refusal } from '../rights.ts'
import { hashToken, newToken } from '../secrets.ts'

const MOST = 256 * 2 ** 10
const PER_MINUTE = 60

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
    'POST /hook/:token': route({
      needs: 'nobody',
      run: async ({ params, request }) => {
        const [hook] = await query<{ account: string; kind: string; target: string }>(
          'select account, target_kind as kind, target_id as target from hooks where token = $1',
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
        tell(accountRoom(hook.account), 'webhookReceived', {
          targetKind: hook.kind,
          targetId: hook.target,
          payload: Buffer.concat(parts).toString(),
        })
        return new Reply(202, { 'content-type': 'application/json' }, '{"ok":true}')
      },
    }),
  }
}
