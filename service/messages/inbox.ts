// What waits for somebody: conversations with news, things shared with them, and requests to be in touch.
import type { InboxItem } from '../../shared/service/accounts.ts'
import { nameOf, PERSON } from '../accounts/accounts.ts'
import type { Service } from '../context.ts'
import { DESKS_OF_REQUEST } from './contactRequests.ts'
import { conversationsOf } from './conversations.ts'

interface Asking {
  desks: number
  id: string
  at: number
  handle: string
  firstName: string | null
  lastName: string | null
}
interface Document {
  id: string
  title: string
  docType: string
  at: number
  handle: string
  firstName: string | null
  lastName: string | null
}
interface Invitation {
  org: string
  name: string
  at: number
  handle: string | null
}
interface Shared {
  sealed: string
  kind: string
  title: string
  at: number
  handle: string
}
const MONTH = 30 * 86_400_000

export async function inboxOf(service: Service, account: string, since = 0): Promise<InboxItem[]> {
  const [conversations, requests, shared, documents, invitations] = await Promise.all([
    conversationsOf(service).list(account),
    service.query<Asking>(
      `select r.id, r.at, (select count(*)::int from desk_invitations i where ${DESKS_OF_REQUEST}) as desks, ${PERSON} from contact_requests r join accounts a on a.id = r.from_account where r.to_account = $1 and a.closed_at is null`,
      [account],
    ),
    service.query<Shared>(
      `select p.sealed, l.kind, l.title, p.invited_at as at, coalesce((select '@' || handle from accounts where id = l.maker), 'somebody without an account') as handle from accounts a join link_people p on p.email = a.email
         join links l on l.token = p.link where a.id = $1 and a.verified_at is not null and p.invited_at > $2 and (l.expires_at is null or l.expires_at > $3)`,
      [account, Date.now() - MONTH, Date.now()],
    ),
    service.query<Document>(
      `select d.id, d.title, d.type as "docType", p.since as at, ${PERSON} from document_people p join live_documents d on d.id = p.document
         join accounts a on a.id = d.owner where p.account = $1 and p.since > $2`,
      [account, Date.now() - MONTH],
    ),
    service.query<Invitation>(
      `select i.org, o.name, i.at, b.handle from accounts a join invitations i on i.email = a.email join orgs o on o.id = i.org
         left join accounts b on b.id = i.by where a.id = $1 and a.verified_at is not null`,
      [account],
    ),
  ])
  const items = [
    ...conversations
      .filter(({ unreadCount }) => unreadCount > 0)
      .map(
        ({ id, kind, title, lastMessage, lastMessageAt, unreadCount }): InboxItem => ({
          kind: 'message',
          id,
          title,
          preview: lastMessage?.body.slice(0, 200) || (lastMessage?.attachment ? 'Shared something' : ''),
          ts: lastMessageAt,
          unread: unreadCount,
          convKind: kind,
        }),
      ),
    ...shared.map(
      (link): InboxItem => ({
        kind: 'share',
        id: service.secrets.open(link.sealed),
        title: link.title || 'Shared with you',
        preview: `From ${link.handle}`,
        ts: link.at,
        unread: 0,
      }),
    ),
    ...requests.map(
      (request): InboxItem => ({
        kind: 'contact-request',
        id: request.id,
        title: nameOf(request),
        preview: `@${request.handle} would like to ${request.desks ? `share ${request.desks === 1 ? 'a desk' : `${request.desks} desks`} with you` : 'be in touch'}.`,
        ts: request.at,
        unread: 1,
        desks: request.desks,
      }),
    ),
    ...documents.map(
      (document): InboxItem => ({
        kind: 'document',
        id: document.id,
        title: document.title || 'Untitled',
        preview: `${nameOf(document)} shares this ${document.docType === 'folder' ? 'folder' : 'document'} with you.`,
        ts: document.at,
        unread: 0,
        docType: document.docType,
      }),
    ),
    ...invitations.map(
      ({ org, name, at, handle }): InboxItem => ({
        kind: 'org-invitation',
        id: org,
        title: name,
        preview: `${handle ? `@${handle}` : 'Somebody'} invites you into this organisation.`,
        ts: at,
        unread: 1,
      }),
    ),
  ]
  return items.filter(({ ts }) => ts > since).sort((one, other) => other.ts - one.ts)
}
