// Organisations, their members, offices and groups, as the account service answers them.

export type OrgRole = 'owner' | 'admin' | 'member' | 'guest'

/** GET /orgs answers {`ok`, `orgs`}. */
export interface Organisation {
  id: string
  name: string
  personal: false
  role: OrgRole
  memberCount: number
  /** The domain of its e-mail addresses, taken from its founder's; null for one of a public mail service. */
  domain: string | null
}
export interface OrgMember {
  accountId: string
  handle: string
  firstName: string | null
  lastName: string | null
  name: string
  email: string
  role: OrgRole
}
export interface MemberProfile {
  orgId: string
  accountId: string
  title: string | null
  department: string | null
  officeId: string | null
  managerAccountId: string | null
  workStart: number | null
  workEnd: number | null
}
export interface Office {
  id: string
  name: string
  kind: string
  city: string | null
  lat: number | null
  lng: number | null
  /** Minutes east of UTC. */
  tzOffsetMin: number
  accent: string | null
  workStart: number | null
  workEnd: number | null
}
/** GET /orgs/<id>. */
export interface OrganisationAnswer {
  ok: true
  org: Organisation
  members: OrgMember[]
  profiles: MemberProfile[]
  offices: Office[]
  /** Addresses that join once their account says yes. */
  invited: { email: string; role: OrgRole }[]
}
/** POST /orgs/<id>/members. `added`: an account with this address joined at once; `asked`: it has yet to say yes. */
export interface MemberInvited {
  ok: true
  added: boolean
  asked: boolean
}
/** GET /orgs/<id>/tasks as `tasks`: those assigned to the asking account, which is all that a guest sees of the work. */
export interface LentTask {
  id: string
  title: string
  desk: string | null
  /** In milliseconds. */
  due: number | null
  isDone: boolean
}
export interface OrgGroup {
  id: string
  name: string
  memberCount: number
}
export const LINE_KINDS = ['oversight', 'matrix', 'stakeholder', 'vendor'] as const
export type LineKind = (typeof LINE_KINDS)[number]
export interface WorkWindow {
  start: number
  end: number
}
export interface MapPerson {
  accountId: string
  handle: string
  firstName: string | null
  lastName: string | null
  /** A path on the service, asked for with the session. */
  photoUrl: string | null
  role: OrgRole
  title: string | null
  department: string | null
  officeId: string | null
  managerAccountId: string | null
  city: string | null
  lat: number | null
  lng: number | null
  tzOffsetMin: number | null
  workWindow: WorkWindow
  relationships: { toAccountId: string; kind: LineKind }[]
}
/** GET /orgs/<id>/people-map answers it with `ok`. */
export interface PeopleMapData {
  orgId: string
  defaultHours: WorkWindow
  offices: Office[]
  people: MapPerson[]
}
