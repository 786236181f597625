// Team chat: one route for each call, and the attachments.
import { randomUUID } from 'node:crypto'
import type { Service } from '../context.ts'
import { describedIn } from '../files.ts'
import { type Asked, type Routes, route } from '../http.ts'
import { Refusal } from '../rights.ts'
import { isSame } from '../secrets.ts'
import { aiCalls } from './aiCalls.ts'
import type { Calls } from './call.ts'
import { attachmentScope } from './conversations.ts'
import { memberCalls } from './memberCalls.ts'
import { messageCalls } from './messageCalls.ts'

export function routes(service: Service): Routes {
  const { files, secrets } = service
  const calls: Calls = { ...messageCalls(service), ...memberCalls(service), ...aiCalls(service) }

  const inPath = ({ params }: Pick<Asked, 'params'>) => params.conversation ?? ''
  return {
    ...Object.fromEntries(Object.entries(calls).map(([name, declared]) => [`POST /chat/${name}`, declared])),
    'POST /conversations/:conversation/attachments': route({
      needs: ['write', 'conversation', inPath],
      run: async (asked) => {
        const id = randomUUID()
        const described = describedIn(asked.search)
        const sizeBytes = await files.keep(asked.request, { scope: attachmentScope(inPath(asked)), id, ...described })
        return {
          ok: true,
          attachment: { id, kind: asked.search.get('kind') ?? 'file', name: described.name, mimeType: described.type, sizeBytes },
        }
      },
    }),
    'GET /conversations/:conversation/attachments/:attachment': route({
      needs: ['read', 'conversation', inPath],
      run: (asked) => files.reply(attachmentScope(inPath(asked)), asked.params.attachment ?? ''),
    }),
    // For a browser: the address holds for a minute, and no session stands in it.
    'GET /conversations/:conversation/attachments/:attachment/open': route({
      needs: 'nobody',
      run: async (asked) => {
        const until = asked.search.get('until') ?? ''
        const isRight = isSame(asked.search.get('sign') ?? '', secrets.sign(`${inPath(asked)} ${asked.params.attachment} ${until}`))
        if (!isRight || Number(until) < Date.now()) throw new Refusal(404, 'This address has expired. Open the file from OmbrixDesk again.')
        return files.reply(attachmentScope(inPath(asked)), asked.params.attachment ?? '')
      },
    }),
  }
}
