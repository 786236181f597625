// Organisations: members, profiles, offices, groups and the people map.
import { randomUUID } from 'node:crypto'
import { AUTONOMY_LEVELS } from '../../shared/assistant/kinds.ts'
import { LINE_KINDS, type OrgGroup } from '../../shared/service/orgs.ts'
import { accountsOf } from '../accounts/accounts.ts'
import type { Service } from '../context.ts'
import { type Asked, type Routes, route } from '../http.ts'
import { email, flag, numberIn, oneOf, orNull, text, words } from '../input.ts'
import { demand, Refusal } from '../rights.ts'
import { lentTasksOf } from './lentTasks.ts'
import { orgsOf } from './orgs.ts'

const MOST_PHOTO = 5 * 2 ** 20
const hour = orNull(numberIn(0, 24))
const office = {
  name: orNull(words(100)),
  kind: orNull(words(40)),
  city: orNull(text(100)),
  lat: orNull(numberIn(-90, 90)),
  lng: orNull(numberIn(-180, 180)),
  tzOffsetMin: orNull(numberIn(-840, 840)),
  accent: orNull(text(40)),
  workStart: hour,
  workEnd: hour,
}
const COLUMNS = {
  name: 'name',
  kind: 'kind',
  city: 'city',
  lat: 'lat',
  lng: 'lng',
  tzOffsetMin: 'tz_offset',
  accent: 'accent',
  workStart: 'work_start',
  workEnd: 'work_end',
}
/** What an office cannot be without. */
const FILLED: Record<string, unknown> = { name: 'Office', kind: 'office', tzOffsetMin: 0 }

export function routes(service: Service): Routes {
  const { query, files } = service
  const orgs = orgsOf(service)
  const lentTasks = lentTasksOf(service)
  const org = ({ params }: Pick<Asked, 'params'>) => params.org ?? ''
  const account = ({ params }: Pick<Asked, 'params'>) => params.account ?? ''
  /** Oneself, or whoever looks after the organisation. */
  async function demandProfile(asked: Asked) {
    if (account(asked) !== asked.account) await demand(query, asked.account, 'manage', 'org', org(asked))
  }
  async function setOffice(orgId: string, id: string, fields: Record<string, unknown>) {
    for (const [field, column] of Object.entries(COLUMNS)) {
      if (fields[field] !== undefined)
        await query(`update offices set ${column} = $3 where org = $1 and id = $2`, [orgId, id, fields[field] ?? FILLED[field] ?? null])
    }
  }
  const changeOffice = route({
    takes: office,
    needs: ['manage', 'org', org],
    run: async (asked) => {
      await setOffice(org(asked), asked.params.office ?? '', asked.body)
      return { ok: true }
    },
  })
  const level = orNull(oneOf(...AUTONOMY_LEVELS))
  const line = { target: text(), kind: oneOf(...LINE_KINDS) }

  return {
    'GET /orgs': route({ needs: 'self', run: async (asked) => ({ ok: true, orgs: await orgs.list(asked.account) }) }),
    'POST /orgs': route({
      takes: { name: words(100) },
      needs: 'self',
      run: async (asked) => ({ ok: true, id: await orgs.create(asked.account, asked.body.name) }),
    }),
    'GET /orgs/:org/tasks': route({
      needs: ['see', 'org', org],
      run: async (asked) => ({ ok: true, tasks: await lentTasks.list(org(asked), asked.account) }),
    }),
    'POST /orgs/:org/tasks/:task': route({
      takes: { isDone: flag },
      needs: ['see', 'org', org],
      run: async (asked) => {
        await lentTasks.finish(org(asked), asked.account, { id: asked.params.task ?? '', isDone: asked.body.isDone })
        return { ok: true }
      },
    }),
    'GET /orgs/:org': route({ needs: ['see', 'org', org], run: (asked) => orgs.read(org(asked), asked.account) }),
    'GET /orgs/:org/people-map': route({
      needs: ['see', 'org', org],
      run: async (asked) => ({ ok: true, ...(await orgs.peopleMap(org(asked))) }),
    }),

    // How much the assistants of its members may do by themselves.
    'GET /orgs/:org/autonomy': route({
      needs: ['see', 'org', org],
      run: async (asked) => {
        const [policy] = await query('select autonomy_ceiling as ceiling, autonomy_default as standard from orgs where id = $1', [
          org(asked),
        ])
        return { ok: true, ...policy }
      },
    }),
    'PUT /orgs/:org/autonomy': route({
      takes: { ceiling: level, standard: level },
      needs: ['manage', 'org', org],
      run: async (asked) => {
        const { ceiling = null, standard = null } = asked.body
        await query('update orgs set autonomy_ceiling = $2, autonomy_default = $3 where id = $1', [org(asked), ceiling, standard])
        return { ok: true }
      },
    }),

    'POST /orgs/:org/members': route({
      takes: { email, role: oneOf('member', 'guest') },
      needs: ['manage', 'org', org],
      run: async (asked) => ({ ok: true, ...(await orgs.invite(org(asked), asked.account, asked.body)) }),
    }),
    'POST /orgs/:org/invitation': route({
      takes: { isWelcome: flag },
      needs: 'self',
      run: async (asked) => {
        await orgs.answerInvitation(org(asked), asked.account, asked.body.isWelcome)
        return { ok: true }
      },
    }),
    'DELETE /orgs/:org/invitations/:email': route({
      needs: ['manage', 'org', org],
      run: async (asked) => {
        await query('delete from invitations where org = $1 and email = $2', [org(asked), asked.params.email?.toLowerCase()])
        return { ok: true }
      },
    }),
    'POST /orgs/:org/members/:account': route({
      takes: { role: oneOf('owner', 'admin', 'member', 'guest') },
      needs: ['manage', 'org', org],
      run: async (asked) => {
        await orgs.setRole(org(asked), asked.account, account(asked), asked.body.role)
        return { ok: true }
      },
    }),
    // Also for leaving, which anybody may.
    'DELETE /orgs/:org/members/:account': route({
      needs: ['see', 'org', org],
      run: async (asked) => {
        await orgs.remove(org(asked), asked.account, account(asked))
        return { ok: true }
      },
    }),
    'POST /orgs/:org/members/:account/profile': route({
      takes: {
        title: orNull(text(100)),
        department: orNull(text(100)),
        officeId: orNull(text()),
        managerAccountId: orNull(text()),
        workStart: hour,
        workEnd: hour,
      },
      needs: ['see', 'org', org],
      run: async (asked) => {
        await demandProfile(asked)
        await orgs.setProfile(org(asked), account(asked), asked.body)
        return { ok: true }
      },
    }),
    'POST /orgs/:org/members/:account/lines': route({
      takes: line,
      needs: ['manage', 'org', org],
      run: async (asked) => {
        const { target, kind } = asked.body
        if (target === account(asked)) throw new Refusal(400, 'Nobody has a line to themselves.')
        const added = await query(
          `insert into dotted_lines select m.org, m.account, t.account, $4 from members m join members t on t.org = m.org
           where m.org = $1 and m.account = $2 and t.account = $3 on conflict (org, account, target, kind) do update set kind = excluded.kind returning 1`,
          [org(asked), account(asked), target, kind],
        )
        if (!added.length) throw new Refusal(404, 'This person is not in the organisation.')
        return { ok: true }
      },
    }),
    'DELETE /orgs/:org/members/:account/lines': route({
      takes: line,
      needs: ['manage', 'org', org],
      run: async (asked) => {
        const { target, kind } = asked.body
        await query('delete from dotted_lines where org = $1 and account = $2 and target = $3 and kind = $4', [
          org(asked),
          account(asked),
          target,
          kind,
        ])
        return { ok: true }
      },
    }),
    'PUT /orgs/:org/members/:account/photo': route({
      needs: ['see', 'org', org],
      run: async (asked) => {
        await demandProfile(asked)
        const type = asked.search.get('mime') ?? String(asked.request.headers['content-type']).split(';')[0] ?? ''
        if (!/^image\/(png|jpeg|webp|gif)$/.test(type)) throw new Refusal(400, 'Choose a PNG, JPEG, WebP or GIF picture.')
        const changed = await query('update members set has_photo = true where org = $1 and account = $2 returning 1', [
          org(asked),
          account(asked),
        ])
        if (!changed.length) throw new Refusal(404, 'This person is not in the organisation.')
        await files.keep(asked.request, { scope: `photo:${org(asked)}`, id: account(asked), type, most: MOST_PHOTO })
        return { ok: true }
      },
    }),
    'GET /orgs/:org/members/:account/photo': route({
      needs: ['see', 'org', org],
      run: (asked) => files.reply(`photo:${org(asked)}`, account(asked)),
    }),

    'POST /orgs/:org/offices': route({
      takes: office,
      needs: ['manage', 'org', org],
      run: async (asked) => {
        const id = randomUUID()
        await query(`insert into offices (org, id, name, kind) values ($1, $2, 'Office', 'office')`, [org(asked), id])
        await setOffice(org(asked), id, asked.body)
        return { ok: true, id }
      },
    }),
    'PUT /orgs/:org/offices/:office': changeOffice,
    'POST /orgs/:org/offices/:office': changeOffice,
    'DELETE /orgs/:org/offices/:office': route({
      needs: ['manage', 'org', org],
      run: async (asked) => {
        await query('update members set office = null where org = $1 and office = $2', [org(asked), asked.params.office])
        await query('delete from offices where org = $1 and id = $2', [org(asked), asked.params.office])
        return { ok: true }
      },
    }),

    'GET /orgs/:org/groups': route({
      needs: ['see', 'org', org],
      run: async (asked) => {
        const groups = await query<OrgGroup>(
          `select g.id, g.name, (select count(*)::int from group_members m where m."group" = g.id) as "memberCount"
           from groups g where org = $1 order by name`,
          [org(asked)],
        )
        return { ok: true, groups }
      },
    }),
    'POST /orgs/:org/groups': route({
      takes: { name: words(100) },
      needs: ['write', 'org', org],
      run: async (asked) => {
        const id = randomUUID()
        await query('insert into groups values ($1, $2, $3)', [id, org(asked), asked.body.name])
        return { ok: true, id }
      },
    }),
    'POST /orgs/:org/groups/:group/members': route({
      takes: { handle: words(40) },
      needs: ['write', 'org', org],
      run: async (asked) => {
        const person = await accountsOf(service).byHandle(asked.body.handle)
        const added = await query(
          `insert into group_members select g.id, m.account from groups g join members m on m.org = g.org
           where g.org = $1 and g.id = $2 and m.account = $3 on conflict ("group", account) do update set account = excluded.account returning 1`,
          [org(asked), asked.params.group, person?.id ?? ''],
        )
        if (!added.length) throw new Refusal(404, 'Nobody in the organisation has this handle.')
        return { ok: true }
      },
    }),
  }
}
