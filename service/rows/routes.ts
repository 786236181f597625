// The rows of the three scopes, and the bytes of their files.
import type { Service } from '../context.ts'
import { describedIn, pieceIn, SHARED_FILE, savedIn, wantedIn } from '../files.ts'
import { type Asked, type Routes, route } from '../http.ts'
import { json, maybe, text, whole, wholeIn } from '../input.ts'
import { jsonReply } from '../reply.ts'
import { deskPeopleOf } from '../sharing/deskPeople.ts'
import { type Change, itemsOf, type Seen } from './items.ts'
import { noticesOf } from './notices.ts'

export function routes(service: Service): Routes {
  const { query, files } = service
  const items = itemsOf(service)
  const notices = noticesOf(service)
  const deskPeople = deskPeopleOf(service)
  const change = { itemType: text(), body: json, baseRev: maybe(whole) }
  const rootOf = ({ search }: Pick<Asked, 'search'>) => search.get('rootId') ?? ''
  const inOrg = ({ org }: Pick<Asked, 'org'>) => org
  const id = ({ params }: Pick<Asked, 'params'>) => text().read(params.id, 'id')

  async function write(scope: string, { session, account }: Pick<Asked, 'session' | 'account'>, made: Omit<Change, 'account'>) {
    const { done, item } = await items.write(scope, { ...made, account })
    if (!done) return jsonReply(409, `{"ok":false,"error":"A newer version exists.","message":"A newer version exists.","item":${item}}`)
    if (!scope.startsWith('acct:')) notices.changed(scope, session)
    return `{"ok":true,"item":${item}}`
  }
  /** A row that is not here is gone all the same, and a tombstone says so to the other devices. */
  const remove = (scope: string, asked: Asked) =>
    write(scope, asked, { id: id(asked), body: null, baseRev: wholeIn(asked.search, 'baseRev') ?? 0, deleted: true })

  return {
    'GET /workspace/items': route({
      needs: 'self',
      run: (asked) => items.read(asked, { counter: `acct:${asked.account}`, seen: [{ scope: `acct:${asked.account}`, since: 0 }] }),
    }),
    'PUT /workspace/items/:id': route({
      takes: change,
      needs: 'self',
      run: (asked) => write(`acct:${asked.account}`, asked, { ...asked.body, id: id(asked) }),
    }),
    'DELETE /workspace/items/:id': route({ needs: 'self', run: (asked) => remove(`acct:${asked.account}`, asked) }),

    'GET /workspace/org/items': route({
      needs: ['read', 'org', inOrg],
      run: async (asked) => {
        const seen = await query<Seen>(`select 'org:' || org as scope, since from members where org = $1 and account = $2`, [
          asked.org,
          asked.account,
        ])
        return items.read(asked, { counter: `org:${asked.org}`, seen })
      },
    }),
    'PUT /workspace/org/items/:id': route({
      takes: { ...change, teamId: maybe(text()) },
      needs: ['write', 'org', inOrg],
      run: (asked) => write(`org:${asked.org}`, asked, { ...asked.body, id: id(asked) }),
    }),
    'DELETE /workspace/org/items/:id': route({ needs: ['write', 'org', inOrg], run: (asked) => remove(`org:${asked.org}`, asked) }),

    'GET /workspace/shared/items': route({
      needs: 'self',
      run: async (asked) => {
        const seen = await query<Seen>(`select 'desk:' || root as scope, since from desk_people where account = $1`, [asked.account])
        return items.read(asked, { counter: 'desks', seen, more: await deskPeople.listed(asked.account) })
      },
    }),
    'PUT /workspace/shared/items/:id': route({
      takes: { ...change, rootId: text() },
      needs: ['write', 'desk', ({ body }) => body.rootId],
      run: (asked) => write(`desk:${asked.body.rootId}`, asked, { ...asked.body, id: id(asked) }),
    }),
    'DELETE /workspace/shared/items/:id': route({
      needs: ['write', 'desk', ({ search }) => search.get('rootId') ?? ''],
      run: (asked) => remove(`desk:${asked.search.get('rootId')}`, asked),
    }),

    // Files of shared desks belong to the desk, whoever brought them. `since` is the last answer's `now`.
    'GET /workspace/shared/files': route({
      needs: 'self',
      run: async ({ account, search }) => {
        const now = Date.now()
        const shared = await query(
          `select p.root as "rootId", ${SHARED_FILE} from desk_people p join files f on f.scope = 'desk:' || p.root
           where p.account = $1 and (f.created_at > $2 or p.since > $2) order by f.created_at`,
          [account, wholeIn(search, 'since') ?? 0],
        )
        return { ok: true, files: shared, now }
      },
    }),
    'PUT /workspace/shared/files/:id': route({
      needs: ['write', 'desk', rootOf],
      run: async (asked) => {
        const scope = `desk:${rootOf(asked)}`
        const kept = await files.keepPiece(asked.request, { ...pieceIn(asked), scope, id: id(asked) })
        if (kept.isWhole) notices.changed(scope, asked.session)
        return { ok: true, ...kept }
      },
    }),
    'GET /workspace/shared/files/:id': route({
      needs: ['read', 'desk', rootOf],
      run: (asked) => files.replyPiece(`desk:${rootOf(asked)}`, id(asked), wantedIn(asked.search)),
    }),

    ...Object.fromEntries(
      (
        [
          ['/workspace/files/:id', 'self', ({ account }: Asked) => `acct:${account}`],
          ['/workspace/org/files/:id', 'org', ({ org }: Asked) => `org:${org}`],
        ] as const
      ).flatMap(([path, whose, scope]) => [
        [
          `PUT ${path}`,
          route({
            needs: whose === 'org' ? ['write', 'org', inOrg] : 'self',
            run: async (asked) => {
              const savedAt = savedIn(asked.search) ?? 0
              await files.keep(asked.request, { scope: scope(asked), id: id(asked), ...describedIn(asked.search), savedAt })
              return { ok: true }
            },
          }),
        ],
        [
          `GET ${path}`,
          route({ needs: whose === 'org' ? ['read', 'org', inOrg] : 'self', run: (asked) => files.reply(scope(asked), id(asked)) }),
        ],
        [
          `DELETE ${path}`,
          route({
            needs: whose === 'org' ? ['write', 'org', inOrg] : 'self',
            run: async (asked) => {
              await files.remove(scope(asked), id(asked))
              return { ok: true }
            },
          }),
        ],
      ]),
    ),
  }
}
