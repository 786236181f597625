// All that the service holds of one account, as one ZIP that is packed while it is sent.
import { createReadStream, existsSync } from 'node:fs'
import { Readable } from 'node:stream'
import { Zip, ZipDeflate, ZipPassThrough } from 'fflate'
import type { Service } from '../context.ts'
import { Reply } from '../reply.ts'
import { refusal } from './closing.ts'

const MOST_BYTES = 2 ** 30
const PAGE = 500

/** What the export holds beside rows and files. Passwords, tokens and other secrets stay out. */
const LISTS: Record<string, string> = {
  'account.json': `select id, email, handle, first_name, last_name, verified_at, created_at from accounts where id = $1`,
  'preferences.json': 'select key, value from preferences where account = $1',
  'sign-ins.json': 'select device, created_at, seen_at from sessions where account = $1 order by created_at',
  'organisations.json': `select o.id, o.name, o.domain, m.role, m.title, m.department from orgs o join members m on m.org = o.id where m.account = $1`,
  'messages.json': `select m.id, m.conversation, c.title, m.body, m.attachment, m.parent, m.created_at, m.edited_at
    from messages m join conversations c on c.id = m.conversation where m.author = $1 and m.deleted_at is null order by m.created_at`,
  'comments.json': 'select id, document, body, created_at from comments where author = $1 order by created_at',
  'live-documents.json': 'select id, type, title, body, created_at, updated_at from live_documents where owner = $1 order by created_at',
  'links.json': `select kind, snapshot, scope, created_at, expires_at from links where maker = $1 order by created_at`,
  'usable-desks.json': `select root, title, bundle, created_at, expires_at from usable_desks where maker = $1 order by created_at`,
  'reports.json': 'select kind, at, body from reports where account = $1 order by at',
}

export async function exportAccount({ query, settings }: Service, account: string): Promise<Reply> {
  const files = await query<{ id: string; disk: string; name: string; ext: string; size: number }>(
    `select id, disk, name, ext, size from files where disk <> '' and (scope = 'acct:' || $1
       or scope in (select 'document:' || id from live_documents where owner = $1))`,
    [account],
  )
  if (files.reduce((sum, { size }) => sum + size, 0) > MOST_BYTES) throw refusal(413, 'export_too_large')

  async function* pack() {
    const ready: Uint8Array[] = []
    const zip = new Zip((error, bytes) => {
      if (error) throw error
      ready.push(bytes)
    })
    const begin = (name: string) => {
      const file = new ZipDeflate(name, { level: 6 })
      zip.add(file)
      return file
    }
    for (const [name, sql] of Object.entries(LISTS)) {
      const file = begin(name)
      file.push(Buffer.from(JSON.stringify(await query(sql, [account]), null, 2)), true)
      yield* ready.splice(0)
    }
    const rows = begin('workspace.jsonl')
    for (let after = -1; ; ) {
      const page = await query<{ id: string; kind: string; body: string; rev: number }>(
        `select id, kind, body, rev from items where scope = 'acct:' || $1 and rev > $2 and not deleted order by rev limit ${PAGE}`,
        [account, after],
      )
      for (const { id, kind, body } of page)
        rows.push(Buffer.from(`{"id":${JSON.stringify(id)},"type":${JSON.stringify(kind)},"body":${body}}\n`))
      yield* ready.splice(0)
      if (page.length < PAGE) break
      after = page.at(-1)?.rev ?? after
    }
    rows.push(new Uint8Array(0), true)
    for (const { id, disk, name, ext } of files) {
      const path = `${settings.folder}/files/${disk.slice(0, 2)}/${disk}`
      // Deleted meanwhile: the rest is still worth having.
      if (!existsSync(path)) continue
      const file = new ZipPassThrough(
        `files/${id.replace(/[^\w.-]/g, '_')}${ext.replace(/[^\w.]/g, '') || (/\.\w+$/.exec(name)?.[0] ?? '')}`,
      )
      zip.add(file)
      for await (const bytes of createReadStream(path)) {
        file.push(bytes)
        yield* ready.splice(0)
      }
      file.push(new Uint8Array(0), true)
      yield* ready.splice(0)
    }
    zip.end()
    yield* ready.splice(0)
  }
  const name = `ombrixdesk-data-${new Date().toISOString().slice(0, 10)}.zip`
  const headers = { 'content-type': 'application/zip', 'content-disposition': `attachment; filename="${name}"` }
  return new Reply(200, headers, Readable.from(pack()))
}
