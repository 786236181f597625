// The personal scope goes by several names: an empty id, none at all, or "personal". Whoever asks, asks here.
import { PERSONAL_ORG_ID } from './records/common.ts'

export const isPersonalOrg = (org: string | null | undefined | { id: string; personal?: boolean }): boolean =>
  typeof org === 'object' && org ? org.personal === true || isPersonalOrg(org.id) : !org || org === PERSONAL_ORG_ID

export const isSameOrg = (one: string | null | undefined, other: string | null | undefined): boolean =>
  one === other || (isPersonalOrg(one) && isPersonalOrg(other))
