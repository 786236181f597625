// What the window asks the service about organisations, their people, offices and hooks. A refusal is a sentence that can be shown.
import { AUTONOMY_LEVELS, type AutonomyLevel } from '../../../../shared/assistant/kinds.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type {
  LentTask,
  LineKind,
  MemberProfile,
  Office,
  OrganisationAnswer,
  OrgRole,
  PeopleMapData,
} from '../../../../shared/service/orgs.ts'
import { accountFetch, type CloudAnswer, cloudRequest, errorTextOf } from './accountService.ts'

/**
 * `Extra` adds what a success brings along, such as the id of something new; a refusal has the
 * same shape everywhere.
 */
export type Done<Extra = object> = ({ ok: true } & Extra) | { ok: false; error: string }
/**
 * Ids and addresses go into paths encoded, so that one with a slash stays a single segment: `a/b`
 * becomes `a%2Fb`.
 */
const part = encodeURIComponent
const orgPath = (orgId: string, rest = '') => `/orgs/${part(orgId)}${rest}`
const memberPath = (orgId: string, accountId: string, rest = '') => orgPath(orgId, `/members/${part(accountId)}${rest}`)

/**
 * Only with status 0 is `reason` filled, so the status decides which sentence is shown.
 */
function refusal({ status, json, reason }: CloudAnswer): { ok: false; error: string } {
  const said = errorTextOf(json) ?? `The server refused this (${status}).`
  return { ok: false, error: status ? said : `Could not reach the server: ${reason}.` }
}
/**
 * A success needs no body: a 204 without JSON counts as done. Only an explicit `ok: false` turns a
 * successful status into a refusal.
 */
const doneOf = (answer: CloudAnswer): Done => (answer.ok && answer.json?.ok !== false ? { ok: true } : refusal(answer))

export async function createOrganisation(token: string, name: string): Promise<Done<{ id: string }>> {
  const answer = await cloudRequest('POST', '/orgs', token, { name })
  // The id is taken from `{ org: { id } }` or, without an `org` object, from `{ id }`. If neither
  // gives a string, the result is a refusal even when the status was a success.
  const made = isObject(answer.json?.org) ? answer.json.org.id : answer.json?.id
  return answer.ok && typeof made === 'string' ? { ok: true, id: made } : refusal(answer)
}

/** Null when it could not be read. */
export async function readOrganisation(token: string, orgId: string): Promise<OrganisationAnswer | null> {
  // Only the presence of the `members` list is tested. The rest is passed on under its type
  // without a check, so a new field needs its own test if it may be absent.
  const { ok, json } = await cloudRequest('GET', orgPath(orgId), token)
  return ok && Array.isArray(json?.members) ? (json as unknown as OrganisationAnswer) : null
}

/**
 * Null when it could not be read or has no list of people; as above, the entries themselves are
 * not checked.
 */
export async function loadPeopleMap(token: string, orgId: string): Promise<PeopleMapData | null> {
  const { ok, json } = await cloudRequest('GET', orgPath(orgId, '/people-map'), token)
  return ok && Array.isArray(json?.people) ? (json as unknown as PeopleMapData) : null
}

/** Null when they could not be read. */
export async function readLentTasks(token: string, orgId: string): Promise<LentTask[] | null> {
  const { ok, json } = await cloudRequest('GET', orgPath(orgId, '/tasks'), token)
  return ok && Array.isArray(json?.tasks) ? (json.tasks as LentTask[]) : null
}
/**
 * Sends `isDone` as given, so the same call can carry false as well. A whole `LentTask` may be
 * passed; only these two fields are used.
 */
export const finishLentTask = async (token: string, orgId: string, { id, isDone }: Pick<LentTask, 'id' | 'isDone'>): Promise<Done> =>
  doneOf(await cloudRequest('POST', orgPath(orgId, `/tasks/${part(id)}`), token, { isDone }))

/** How much assistants may do by themselves: at most, and where a member has chosen nothing. */
export interface AutonomyPolicy {
  /**
   * Null stands for no level, or for one that this build does not know.
   */
  ceiling: AutonomyLevel | null
  standard: AutonomyLevel | null
}
/** Null when it could not be read. */
export async function readAutonomyPolicy(token: string, orgId: string): Promise<AutonomyPolicy | null> {
  const { ok, json } = await cloudRequest('GET', orgPath(orgId, '/autonomy'), token)
  if (!ok || json?.ok !== true) return null
  // Looks the value up in the known levels instead of casting it, so a name from a newer service
  // becomes null and never reaches code that expects one of the list.
  const levelOf = (value: unknown) => AUTONOMY_LEVELS.find((level) => level === value) ?? null
  return { ceiling: levelOf(json.ceiling), standard: levelOf(json.standard) }
}
/**
 * `refused` is kept for 403, where trying again with the same rights will not help. Everything
 * else, a lost connection included, is `failed`.
 */
export async function saveAutonomyPolicy(token: string, orgId: string, policy: AutonomyPolicy): Promise<'saved' | 'refused' | 'failed'> {
  const { ok, status } = await cloudRequest('PUT', orgPath(orgId, '/autonomy'), token, policy)
  if (ok) return 'saved'
  return status === 403 ? 'refused' : 'failed'
}

/** Into which somebody has invited this account. */
export const answerInvitation = async (token: string, orgId: string, isWelcome: boolean): Promise<Done> =>
  doneOf(await cloudRequest('POST', orgPath(orgId, '/invitation'), token, { isWelcome }))

/** `added`: an account with this address joined at once; `asked`: it has yet to say yes. */
export async function inviteMember(
  token: string,
  { orgId, email, role }: { orgId: string; email: string; role: 'member' | 'guest' },
): Promise<Done<{ added: boolean; asked: boolean }>> {
  // The address is trimmed and put in lower case, so that different spellings of it reach the
  // service as one.
  const answer = await cloudRequest('POST', orgPath(orgId, '/members'), token, { email: email.trim().toLowerCase(), role })
  // Each flag is true only if the service says so. Both can be false in a success, so a caller
  // should not take one as the opposite of the other.
  return answer.ok && answer.json?.ok === true
    ? { ok: true, added: answer.json.added === true, asked: answer.json.asked === true }
    : refusal(answer)
}

/**
 * The address goes as given, without the trimming and lower case that `inviteMember` applies.
 */
export const withdrawInvitation = async (token: string, orgId: string, email: string): Promise<Done> =>
  doneOf(await cloudRequest('DELETE', orgPath(orgId, `/invitations/${part(email)}`), token))

/**
 * Shares its path with `removeMember`; only the method tells them apart.
 */
export const changeMemberRole = async (token: string, orgId: string, accountId: string, role: OrgRole): Promise<Done> =>
  doneOf(await cloudRequest('POST', memberPath(orgId, accountId), token, { role }))

/** Somebody else, or oneself to leave. */
export const removeMember = async (token: string, orgId: string, accountId: string): Promise<Done> =>
  doneOf(await cloudRequest('DELETE', memberPath(orgId, accountId), token))

/**
 * Only the fields present in `profile` are sent. The organisation and the member are fixed by the
 * path, so the type keeps them out of the body.
 */
export const updateMemberProfile = async (
  token: string,
  orgId: string,
  accountId: string,
  profile: Partial<Omit<MemberProfile, 'orgId' | 'accountId'>>,
): Promise<Done> => doneOf(await cloudRequest('POST', memberPath(orgId, accountId, '/profile'), token, profile))

/**
 * `orgId` and `accountId` say whose line it is and go into the path; `target` and `kind` go into
 * the body.
 */
interface DottedLine {
  orgId: string
  accountId: string
  target: string
  kind: LineKind
}
/**
 * Removing needs the body as well: the path names only the member, who may have several lines, and
 * `target` and `kind` pick the one that is meant.
 */
const changeLine = async (method: 'POST' | 'DELETE', token: string, { orgId, accountId, target, kind }: DottedLine) =>
  doneOf(await cloudRequest(method, memberPath(orgId, accountId, '/lines'), token, { target, kind }))
export const addDottedLine = (token: string, line: DottedLine): Promise<Done> => changeLine('POST', token, line)
export const removeDottedLine = (token: string, line: DottedLine): Promise<Done> => changeLine('DELETE', token, line)

export async function uploadMemberPhoto(
  token: string,
  orgId: string,
  accountId: string,
  { bytes, mime }: { bytes: Uint8Array; mime: string },
): Promise<Done> {
  // The picture goes as raw bytes, which `cloudRequest` would turn into JSON, so `accountFetch` is
  // called directly. It can reject, and the `try` turns that into a refusal like those of the
  // other calls.
  try {
    const response = await accountFetch(memberPath(orgId, accountId, '/photo'), {
      method: 'PUT',
      headers: { authorization: `Bearer ${token}`, 'content-type': mime },
      body: bytes as Uint8Array<ArrayBuffer>,
    })
    const json: unknown = await response.json().catch(() => null)
    // Put into the shape of a `CloudAnswer`, so that success and refusal follow the same rules as
    // elsewhere.
    return doneOf({ ok: response.ok, status: response.status, json: isObject(json) ? json : null })
  } catch (error) {
    return { ok: false, error: `Could not reach the server: ${error instanceof Error ? error.message : String(error)}.` }
  }
}

/** Pictures of people need the session: what a page can show in an `img`, or null. Whoever asks revokes it. */
export async function loadServicePicture(token: string, path: string): Promise<string | null> {
  // An `img` cannot send the `authorization` header, so the picture is fetched here and given out
  // as an object URL. A refusal, a lost connection and a body that breaks off all give null.
  try {
    const response = await accountFetch(path, { headers: { authorization: `Bearer ${token}` } })
    return response.ok ? URL.createObjectURL(await response.blob()) : null
  } catch {
    return null
  }
}

export type OfficeFields = Omit<Office, 'id'>
export async function createOffice(token: string, orgId: string, fields: OfficeFields): Promise<Done<{ id: string }>> {
  const answer = await cloudRequest('POST', orgPath(orgId, '/offices'), token, fields)
  // Without an id the new office could not be changed or deleted later, so a success that lacks
  // one is treated as a refusal.
  return answer.ok && typeof answer.json?.id === 'string' ? { ok: true, id: answer.json.id } : refusal(answer)
}
/**
 * Takes a part of the fields, where `createOffice` needs them all.
 */
export const changeOffice = async (token: string, orgId: string, officeId: string, fields: Partial<OfficeFields>): Promise<Done> =>
  doneOf(await cloudRequest('PUT', orgPath(orgId, `/offices/${part(officeId)}`), token, fields))
export const deleteOffice = async (token: string, orgId: string, officeId: string): Promise<Done> =>
  doneOf(await cloudRequest('DELETE', orgPath(orgId, `/offices/${part(officeId)}`), token))

/**
 * `targetKind` and `targetId` together say what the hook belongs to; the service receives all
 * three fields as they are.
 */
export interface InboundHookTarget {
  targetKind: string
  targetId: string
  label: string
}
/** Others post to the service's `/hook/<token>`. */
export async function registerInboundHook(token: string, target: InboundHookTarget): Promise<{ id: string; token: string } | null> {
  const { ok, json } = await cloudRequest('POST', '/webhooks', token, target)
  // The hook may be wrapped in `webhook` or be the answer itself. The `token` returned is the
  // hook's own, not the session token passed in.
  const hook = isObject(json?.webhook) ? json.webhook : json
  return ok && typeof hook?.id === 'string' && typeof hook.token === 'string' ? { id: hook.id, token: hook.token } : null
}

/** What was posted to the user's hooks and is in no widget yet, the oldest first. */
export async function waitingDeliveries(token: string, skip: number): Promise<Record<string, unknown>[]> {
  // A failed request gives an empty list, just like nothing waiting. Entries that are no objects
  // are dropped, so the list can be shorter than what the service sent.
  const { ok, json } = await cloudRequest('GET', `/webhooks/deliveries?skip=${skip}`, token)
  return ok && Array.isArray(json?.deliveries) ? json.deliveries.filter(isObject) : []
}
/**
 * Only the status counts. On false the service may not have noted the ids, so the same deliveries
 * can turn up again in `waitingDeliveries`.
 */
export const noteTakenDeliveries = async (token: string, ids: string[]): Promise<boolean> =>
  (await cloudRequest('POST', '/webhooks/taken', token, { ids })).ok
/** Nobody can post to its address any more. */
export const closeInboundHook = async (token: string, hookId: string): Promise<Done> =>
  doneOf(await cloudRequest('DELETE', `/webhooks/${part(hookId)}`, token))
