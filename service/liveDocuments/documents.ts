// Live documents: their record, their members and their comments.
import { randomUUID } from 'node:crypto'
import type { DocumentRole, LiveComment, LiveDocMeta, LiveDocumentMember } from '../../shared/service/liveDocuments.ts'
import { accountsOf, emailFor, nameOf, PERSON } from '../accounts/accounts.ts'
import { accountRoom, perService } from '../context.ts'
import { Refusal } from '../rights.ts'

interface Row {
  id: string
  title: string
  type: string
  body: string
  owner: string
  org: string | null
  created_at: number
  updated_at: number
  inherited: boolean
  role: DocumentRole | null
}
interface MemberRow extends Omit<LiveDocumentMember, 'name'> {
  document: string
  firstName: string | null
  lastName: string | null
}
const COMMENT = `id, parent as "parentId", coalesce(author, '') as "authorAccountId", body, created_at as "createdAt", resolved, anchor`
export const documentRoom = (id: string) => `document:${id}`

export const documentsOf = perService((service) => {
  const { query, rejoin, tell, files } = service

  async function withPeople(rows: Row[], account: string): Promise<LiveDocMeta[]> {
    const ids = rows.map(({ id }) => id)
    const [members, pending] = await Promise.all([
      query<MemberRow>(
        `select p.document, ${PERSON}, ${emailFor('$2')}, p.role from (
           select id as document, owner as account, 'owner' as role from live_documents where id = any($1)
           union all select document, account, role from document_people where document = any($1)) p
         join accounts a on a.id = p.account where a.closed_at is null order by p.role desc, a.handle`,
        [ids, account],
      ),
      query<{ document: string; email: string; role: DocumentRole }>(
        'select * from document_invitations where document = any($1) order by email',
        [ids],
      ),
    ])
    return rows.map((row) => ({
      id: row.id,
      title: row.title,
      docType: row.type,
      body: row.body,
      ownerAccountId: row.owner,
      orgId: row.org,
      inherited: row.inherited,
      // Without a role of its own, the account comes from the document's organisation.
      role: row.owner === account ? 'owner' : (row.role ?? 'editor'),
      members: members
        .filter(({ document }) => document === row.id)
        .map(({ document: _, ...person }) => ({
          accountId: person.accountId,
          handle: person.handle,
          name: nameOf(person),
          email: person.email,
          role: person.role,
        })),
      pending: pending.filter(({ document }) => document === row.id).map(({ email, role }) => ({ email, role })),
      createdAt: row.created_at,
      updatedAt: row.updated_at,
    }))
  }

  return {
    async create(
      account: string,
      made: { id?: string | undefined; docType: string; title: string; body: string; orgId?: string | undefined },
    ): Promise<boolean> {
      const added = await query('insert into live_documents values ($1, $2, $3, $4, $5, $6, $7, $7) on conflict do nothing returning 1', [
        made.id,
        made.docType,
        made.title,
        made.body,
        account,
        made.orgId ?? null,
        Date.now(),
      ])
      return added.length > 0
    },
    async read(id: string, account: string): Promise<LiveDocMeta> {
      const rows = await query<Row>(
        `select d.*, p.role from live_documents d left join document_people p on p.document = d.id and p.account = $2 where d.id = $1`,
        [id, account],
      )
      return (await withPeople(rows, account))[0] as LiveDocMeta
    },
    /** Own ones and those shared with the account, without their bodies. */
    async list(account: string): Promise<LiveDocMeta[]> {
      const rows = await query<Row>(
        `select d.id, d.title, d.type, '' as body, d.owner, d.org, d.created_at, d.updated_at, d.inherited, p.role from live_documents d
           left join document_people p on p.document = d.id and p.account = $1
         where d.owner = $1 or p.account is not null order by d.updated_at desc limit 1000`,
        [account],
      )
      return withPeople(rows, account)
    },
    async save(id: string, { body, title }: { body?: string | undefined; title?: string | undefined }): Promise<number> {
      const now = Date.now()
      await query('update live_documents set body = coalesce($2, body), title = coalesce($3, title), updated_at = $4 where id = $1', [
        id,
        body,
        title,
        now,
      ])
      return now
    },
    async remove(id: string): Promise<void> {
      const people = await query<{ account: string }>(
        'select account from document_people where document = $1 union select owner from live_documents where id = $1',
        [id],
      )
      await query('delete from live_documents where id = $1', [id])
      await query(`delete from operations where partition = 'lfe:folder:' || $1`, [id])
      await files.removeAll(documentRoom(id))
      rejoin(...people.map(({ account }) => account))
    },

    /** With its role from the first moment on: whoever may only read must not write meanwhile. */
    async invite(
      id: string,
      { role = 'editor', ...who }: ({ handle: string } | { email: string }) & { role?: 'editor' | 'viewer' | undefined },
    ) {
      const accounts = accountsOf(service)
      const found = 'handle' in who ? await accounts.byHandle(who.handle) : await accounts.byEmail(who.email, true)
      if (!found && 'handle' in who) throw new Refusal(404, 'No user with that handle.')
      if (!found) {
        await query(`insert into document_invitations values ($1, $2, $3) on conflict do nothing`, [
          id,
          'email' in who ? who.email : '',
          role,
        ])
        return { accountId: null }
      }
      const [own] = await query('select 1 from live_documents where id = $1 and owner = $2', [id, found.id])
      if (own) throw new Refusal(409, 'This document belongs to them already.')
      await query('insert into document_people (document, account, role, since) values ($1, $2, $3, $4) on conflict do nothing', [
        id,
        found.id,
        role,
        Date.now(),
      ])
      tell(accountRoom(found.id), 'sharedWorkspaceChanged', { rootId: id })
      return { accountId: found.id, member: { accountId: found.id, handle: found.handle } }
    },
    async setRole(id: string, account: string, role: 'editor' | 'viewer') {
      const changed = await query('update document_people set role = $3 where document = $1 and account = $2 returning 1', [
        id,
        account,
        role,
      ])
      if (!changed.length) throw new Refusal(404, 'This person has no access to the document.')
      rejoin(account)
    },
    /** An address too: access that was granted to a wrong one would wait there for ever. */
    async removeMember(id: string, account: string) {
      await query('delete from document_people where document = $1 and account = $2', [id, account])
      await query('delete from document_invitations where document = $1 and email = lower($2)', [id, account])
      rejoin(account)
    },

    comments: (id: string) => query<LiveComment>(`select ${COMMENT} from comments where document = $1 order by created_at, id`, [id]),
    async comment(
      document: string,
      account: string,
      made: {
        id?: string | undefined
        body: string
        anchor?: string | undefined
        parentId?: string | undefined
        createdAt?: number | undefined
      },
    ): Promise<LiveComment> {
      // Replies hang on the first comment of a thread, never on each other.
      const [above] = made.parentId
        ? await query<{ id: string }>('select coalesce(parent, id) as id from comments where id = $1 and document = $2', [
            made.parentId,
            document,
          ])
        : []
      if (made.parentId && !above) throw new Refusal(404, 'This thread has been deleted.')
      const [comment] = await query<LiveComment>(
        `insert into comments (id, document, parent, author, body, anchor, created_at) values ($1, $2, $3, $4, $5, $6, $7)
         on conflict (id) do update set id = excluded.id where comments.document = $2 and comments.author = $4 returning ${COMMENT}`,
        [
          made.id || `cmt_${randomUUID().replaceAll('-', '').slice(0, 16)}`,
          document,
          above?.id ?? null,
          account,
          made.body,
          above ? null : (made.anchor ?? null),
          Math.min(made.createdAt ?? Date.now(), Date.now()),
        ],
      )
      if (!comment) throw new Refusal(409, 'Another comment has this id.')
      tell(documentRoom(document), 'docComment', { docId: document, comment })
      return comment
    },
    async changeComment(id: string, { anchor, resolved }: { anchor?: string | null; resolved?: boolean }) {
      const [row] = await query<LiveComment & { document: string }>(
        `update comments set anchor = case when $2 then $3 else anchor end, resolved = coalesce($4, resolved) where id = $1 returning document, ${COMMENT}`,
        [id, anchor !== undefined, anchor ?? null, resolved],
      )
      if (!row) return
      const { document, ...comment } = row
      tell(documentRoom(document), 'docComment', { docId: document, comment })
    },
    async removeComment(id: string) {
      const [gone] = await query<{ document: string }>('delete from comments where id = $1 returning document', [id])
      if (gone) tell(documentRoom(gone.document), 'docComment', { docId: gone.document, deletedId: id })
    },
  }
})
