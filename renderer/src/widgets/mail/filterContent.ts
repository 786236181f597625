// Which part of the inbox a desk wants, and where that is said.
import { type InboxRules, readInboxRules } from '../../../../shared/mailFilter.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { MailTag } from '../../../../shared/records/mail.ts'

export interface MailFilterContent {
  rules: InboxRules | null
  editing: boolean
  scan: number
}
const SCAN = 100

export function readMailFilter(content: string): MailFilterContent {
  const read = parseJson(content)
  const stored = isObject(read) ? read : {}
  const scan = typeof stored.scan === 'number' && stored.scan > 0 ? Math.min(500, Math.floor(stored.scan)) : SCAN
  return { rules: stored.rules ? readInboxRules(stored.rules) : null, editing: stored.editing === true, scan }
}

export const EVERYTHING: InboxRules = {
  from: [],
  subject: [],
  unreadOnly: false,
  flaggedOnly: false,
  withAttachments: false,
  sinceDays: null,
}
const SMALL = new Set('the and for with from into your our new desk project work plan list notes untitled'.split(' '))

/** The words that name the desk; any one of them in a subject concerns it. */
export function rulesOfDesk(title: string): InboxRules {
  const words = title.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []
  return { ...EVERYTHING, subject: [...new Set(words.filter((word) => !SMALL.has(word)))].slice(0, 4) }
}

/** Its own rules, else those of the mail tag that is about this desk, else the desk's name. */
export function effectiveRules(
  own: InboxRules | null,
  tags: readonly MailTag[],
  desk: { id: string; title: string },
): { rules: InboxRules; tag: MailTag | null } {
  const tag = own ? null : (tags.find(({ nodeId }) => nodeId === desk.id) ?? null)
  return { rules: own ?? (tag && readInboxRules(tag.rules)) ?? rulesOfDesk(desk.title), tag }
}
