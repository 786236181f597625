// Live documents: making, reading and saving them, members, comments and files.
import { randomUUID } from 'node:crypto'
import type { Service } from '../context.ts'
import { describedIn, pieceIn, wantedIn } from '../files.ts'
import { type Asked, type Routes, route } from '../http.ts'
import { email, flag, maybe, oneOf, orNull, raw, reader, text, wellFormed, whole, words } from '../input.ts'
import { demand, Refusal } from '../rights.ts'
import { documentRoom, documentsOf } from './documents.ts'
import { updatesOf } from './updates.ts'

const anchor = orNull(text(10_000))
const role = oneOf('editor', 'viewer')
const body = reader((value, name) => wellFormed(raw.read(value, name)))

export function routes(service: Service): Routes {
  const { query, files } = service
  const documents = documentsOf(service)
  const updates = updatesOf(service)
  const document = ({ params }: Pick<Asked, 'params'>) => params.document ?? ''
  const comment = ({ params }: Pick<Asked, 'params'>) => params.comment ?? ''
  const member = ({ params }: Pick<Asked, 'params'>) => params.account ?? ''

  const save = route({
    takes: { body: maybe(body), title: maybe(text(1000)) },
    needs: ['write', 'document', document],
    run: async (asked) => ({ ok: true, updatedAt: await documents.save(document(asked), asked.body) }),
  })

  return {
    'GET /livedocs': route({ needs: 'self', run: async ({ account }) => ({ ok: true, docs: await documents.list(account) }) }),
    'POST /livedocs': route({
      takes: {
        id: maybe(words()),
        docType: words(40),
        title: maybe(text(1000)),
        body: maybe(body),
        orgId: maybe(text()),
        update: maybe(raw),
      },
      needs: 'self',
      run: async ({ account, body: { id = randomUUID(), title = '', body: said = '', docType, orgId, update } }) => {
        if (orgId) await demand(query, account, 'write', 'org', orgId)
        const isNew = await documents.create(account, { id, docType, title, body: said, orgId })
        // One that is there already is answered as it is: two people may open an organisation's document at once.
        if (!isNew) await demand(query, account, 'read', 'document', id)
        else if (update)
          await updates.keep(id, Buffer.from(update, 'base64')).catch(async () => {
            await documents.remove(id)
            throw new Refusal(400, 'The first content of this document cannot be read.')
          })
        return { ok: true, id, isNew, doc: await documents.read(id, account) }
      },
    }),
    'GET /livedocs/:document': route({
      needs: ['read', 'document', document],
      run: async (asked) => ({ ok: true, doc: await documents.read(document(asked), asked.account) }),
    }),
    'DELETE /livedocs/:document': route({
      needs: ['share', 'document', document],
      run: async (asked) => {
        await documents.remove(document(asked))
        return { ok: true }
      },
    }),
    'PUT /livedocs/:document/body': save,
    'PUT /livedocs/:document': save,

    'POST /livedocs/:document/invite': route({
      takes: { handle: words(40), role: maybe(role) },
      needs: ['share', 'document', document],
      run: async (asked) => ({ ok: true, ...(await documents.invite(document(asked), asked.body)) }),
    }),
    'POST /livedocs/:document/invite-email': route({
      takes: { email, role: maybe(role) },
      needs: ['share', 'document', document],
      run: async (asked) => ({ ok: true, ...(await documents.invite(document(asked), asked.body)) }),
    }),
    'POST /livedocs/:document/members/:account/role': route({
      takes: { role },
      needs: ['share', 'document', document],
      run: async (asked) => {
        await documents.setRole(document(asked), member(asked), asked.body.role)
        return { ok: true }
      },
    }),
    'DELETE /livedocs/:document/members/:account': route({
      needs: ['read', 'document', document],
      run: async (asked) => {
        // Everybody may leave.
        if (member(asked) !== asked.account) await demand(query, asked.account, 'share', 'document', document(asked))
        await documents.removeMember(document(asked), member(asked))
        return { ok: true }
      },
    }),

    'GET /livedocs/:document/comments': route({
      needs: ['read', 'document', document],
      run: async (asked) => ({ ok: true, comments: await documents.comments(document(asked)) }),
    }),
    'POST /livedocs/:document/comments': route({
      takes: { id: maybe(text(60)), body: words(20_000), anchor: maybe(text(10_000)), parentId: maybe(text(60)), createdAt: maybe(whole) },
      needs: ['write', 'document', document],
      run: async (asked) => ({ ok: true, comment: await documents.comment(document(asked), asked.account, asked.body) }),
    }),
    'PATCH /livedocs/comments/:comment/anchor': route({
      takes: { anchor },
      needs: ['write', 'comment', comment],
      run: async (asked) => {
        await documents.changeComment(comment(asked), { anchor: asked.body.anchor ?? null })
        return { ok: true }
      },
    }),
    'POST /livedocs/comments/:comment/resolve': route({
      takes: { resolved: flag },
      needs: ['write', 'comment', comment],
      run: async (asked) => {
        await documents.changeComment(comment(asked), asked.body)
        return { ok: true }
      },
    }),
    'DELETE /livedocs/comments/:comment': route({
      needs: ['manage', 'comment', comment],
      run: async (asked) => {
        await documents.removeComment(comment(asked))
        return { ok: true }
      },
    }),

    'POST /livedocs/:document/files': route({
      needs: ['write', 'document', document],
      run: async (asked) => {
        const id = randomUUID()
        await files.keep(asked.request, { scope: documentRoom(document(asked)), id, ...describedIn(asked.search) })
        return { ok: true, file: { id } }
      },
    }),
    'GET /livedocs/:document/files': route({
      needs: ['read', 'document', document],
      run: async (asked) => ({ ok: true, files: await files.list(documentRoom(document(asked))) }),
    }),
    'PUT /livedocs/:document/files/:file': route({
      needs: ['write', 'document', document],
      run: async (asked) => {
        const place = { scope: documentRoom(document(asked)), id: text().read(asked.params.file, 'file') }
        return { ok: true, ...(await files.keepPiece(asked.request, { ...pieceIn(asked), ...place })) }
      },
    }),
    'GET /livedocs/:document/files/:file': route({
      needs: ['read', 'document', document],
      run: (asked) => {
        const [scope, file] = [documentRoom(document(asked)), asked.params.file ?? '']
        return asked.search.has('from') ? files.replyPiece(scope, file, wantedIn(asked.search)) : files.reply(scope, file)
      },
    }),
  }
}
