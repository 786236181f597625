// Tags of mails.
import type { MailTag, MailTagDraft, MailTagPatch } from '../../shared/records/mail.ts'
import { call, number, object, type Page, string } from '../family.ts'

export const mailTags = {
  list: call<() => MailTag[]>(null),
  create: call<(draft: MailTagDraft & Partial<MailTag>) => MailTag>([object]),
  update: call<(id: string, patch: MailTagPatch) => MailTag | null>([string, object]),
  remove: call<(id: string) => boolean>([string]),
  pin: call<(id: string, uid: number) => MailTag | null>([string, number]),
  exclude: call<(id: string, uid: number) => MailTag | null>([string, number]),
  reorder: call<(ids: string[]) => MailTag[]>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly mailTags: Page<typeof mailTags>
  }
}
