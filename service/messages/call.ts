// How a call of team chat is declared: a route whose answer has a `result`.
import type { ChatCalls } from '../../shared/service/messages.ts'
import { type Asked, type Route, route } from '../http.ts'
import { type Readers, text } from '../input.ts'
import type { Action, Thing } from '../rights.ts'

/** The type of the result is compared with the one that the application reads. */
interface Call<Result> extends Route {
  gives?: Result
}
export type Calls<Names extends keyof ChatCalls = keyof ChatCalls> = { [Name in Names]: Call<ChatCalls[Name][1]> }
interface DeclaredCall<Body, Result> {
  takes: Readers<Body>
  needs: 'self' | [Action, Thing, (asked: Asked<NoInfer<Body>>) => string]
  run(asked: Asked<NoInfer<Body>>): Promise<Result>
}
export const call = <Body, Result>({ run, ...declared }: DeclaredCall<Body, Result>): Call<Result> =>
  route({ ...declared, run: async (asked) => ({ ok: true, result: await run(asked) }) })
export const done = async (work: Promise<unknown>) => {
  await work
  return true as const
}

type In<Name extends string> = { body: Record<Name, string> }
const conversation = ({ body }: In<'conversationId'>) => body.conversationId
const org = ({ body }: In<'orgId'>) => body.orgId
type Needs<A extends Action, T extends Thing, Of> = [A, T, Of]

export const messageId = text(400)
export const inConversation = { conversationId: text() }
export const ofMessage = { ...inConversation, messageId }
export const inOrg = { orgId: text() }
export const message = ({ body }: In<'messageId'>) => body.messageId
export const read: Needs<'read', 'conversation', typeof conversation> = ['read', 'conversation', conversation]
export const write: Needs<'write', 'conversation', typeof conversation> = ['write', 'conversation', conversation]
export const manage: Needs<'manage', 'conversation', typeof conversation> = ['manage', 'conversation', conversation]
export const readOrg: Needs<'read', 'org', typeof org> = ['read', 'org', org]
export const writeOrg: Needs<'write', 'org', typeof org> = ['write', 'org', org]
export const manageOrg: Needs<'manage', 'org', typeof org> = ['manage', 'org', org]
