// What people were let into for the length of a meeting. It stands with the core until it has been taken back.
import { isObject } from '../records/common.ts'

export type EndOfAccess = 'revoke' | 'downgrade-view'
interface Common {
  /** Of the link, the live document, or the desk. */
  id: string
  title: string
  after: EndOfAccess
}
export type AccessAfter =
  | (Common & { kind: 'link' })
  | (Common & { kind: 'live'; accountIds: string[] })
  | (Common & { kind: 'desk'; accountIds: string[]; emails: string[] })

const texts = (value: unknown) => (Array.isArray(value) ? value.filter((one) => typeof one === 'string') : [])

export function readAccess(value: unknown): AccessAfter | null {
  if (!isObject(value) || typeof value.id !== 'string' || !value.id) return null
  const common = {
    id: value.id,
    title: typeof value.title === 'string' ? value.title : '',
    after: value.after === 'revoke' ? ('revoke' as const) : ('downgrade-view' as const),
  }
  const accountIds = texts(value.accountIds)
  if (value.kind === 'link') return { ...common, kind: 'link' }
  if (value.kind === 'live') return { ...common, kind: 'live', accountIds }
  return value.kind === 'desk' ? { ...common, kind: 'desk', accountIds, emails: texts(value.emails) } : null
}
