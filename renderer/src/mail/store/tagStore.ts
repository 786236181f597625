// The tags of the inbox, and the part of it that is shown.
import { mailTagTest, type TagRule } from '../../../../shared/mailFilter.ts'
import type { InboxItem, MailTag, MailTagDraft } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { recordUndo, recordUndoWithToast } from '../../lib/undo/undo.ts'

export type MailScope = { kind: 'inbox' } | { kind: 'unsorted' } | { kind: 'tag'; id: string }

interface MailTagState {
  tags: MailTag[]
  loaded: boolean
  scope: MailScope
  refresh(): Promise<void>
  setScope(scope: MailScope): void
  create(draft: MailTagDraft): Promise<void>
  update(id: string, patch: MailTagDraft): Promise<void>
  remove(id: string): Promise<void>
  /** Puts a tag before another one, or at the end. */
  place(id: string, before: string | null): Promise<void>
  /** The message belongs to the tag, or does not, whatever its rules say. */
  pin(id: string, uid: number): Promise<void>
  exclude(id: string, uid: number): Promise<void>
}

export const useMailTagStore = createWindowStore<MailTagState>((set, get) => {
  const turn = async (from: MailTag | null, to: MailTag | null) => {
    if (to) await (from ? api.mailTags.update(to.id, to) : api.mailTags.create(to))
    else if (from) await api.mailTags.remove(from.id)
    await get().refresh()
  }
  /** Changes one tag, as a step to undo. */
  const change = async (verb: string, id: string | null, work: Promise<MailTag | null | boolean>) => {
    const before = get().tags.find((tag) => tag.id === id) ?? null
    const answer = await work
    await get().refresh()
    const after = typeof answer === 'boolean' ? null : answer
    if (!before && !after) return
    const step = { label: `${verb} tag “${(before ?? after)?.name}”`, undo: () => turn(after, before), redo: () => turn(before, after) }
    if (after) recordUndo(step)
    else recordUndoWithToast({ ...step, toastIcon: 'delete' })
  }
  return {
    tags: [],
    loaded: false,
    scope: { kind: 'inbox' },
    refresh: async () => set({ tags: await api.mailTags.list(), loaded: true }),
    setScope: (scope) => set({ scope }),
    create: (draft) => change('Add', null, api.mailTags.create(draft)),
    update: (id, patch) => change('Change', id, api.mailTags.update(id, patch)),
    remove: (id) => change('Delete', id, api.mailTags.remove(id)),
    async place(id, before) {
      const others = get().tags.filter((tag) => tag.id !== id)
      const moved = get().tags.find((tag) => tag.id === id)
      const at = others.findIndex((tag) => tag.id === before)
      if (!moved) return
      const tags = others.toSpliced(at < 0 ? others.length : at, 0, moved)
      set({ tags })
      await api.mailTags.reorder(tags.map((tag) => tag.id))
      await get().refresh()
    },
    pin: (id, uid) => change('Change', id, api.mailTags.pin(id, uid)),
    exclude: (id, uid) => change('Change', id, api.mailTags.exclude(id, uid)),
  }
})

export const carriesTag = (message: InboxItem, tag: TagRule): boolean => mailTagTest(tag, Date.now())(message)

export function inScope(messages: readonly InboxItem[], scope: MailScope, tags: readonly MailTag[]): readonly InboxItem[] {
  if (scope.kind === 'unsorted') return messages.filter((message) => !tags.some((tag) => carriesTag(message, tag)))
  const tag = scope.kind === 'tag' ? tags.find(({ id }) => id === scope.id) : undefined
  return tag ? messages.filter((message) => carriesTag(message, tag)) : messages
}

export interface TagSuggestion {
  name: string
  from: string[]
  count: number
  reason: string
}
const NO_REPLY = /^(no-?reply|do-?not-?reply|mailer-daemon|bounces?|notifications?)\b/i
const PERSONAL = new Set(
  'gmail.com googlemail.com outlook.com hotmail.com live.com msn.com yahoo.com icloud.com me.com mac.com aol.com gmx.de gmx.net gmx.com web.de t-online.de proton.me protonmail.com fastmail.com zoho.com mail.com yandex.com qq.com 163.com'.split(
    ' ',
  ),
)

/** Senders that come up often, the user left out: a whole organisation by its domain, a person by the address. */
export function suggestSenderTags(messages: readonly InboxItem[], own = '', least = 3, most = 6): TagSuggestion[] {
  const found = new Map<string, { name: string; about: string; count: number; unread: number }>()
  for (const { fromAddress, fromName, seen } of messages) {
    const address = fromAddress.toLowerCase()
    const domain = address.split('@')[1]
    if (!domain || address === own.toLowerCase() || NO_REPLY.test(address)) continue
    const isPerson = PERSONAL.has(domain)
    const label = domain.split('.')[0] ?? domain
    const term = isPerson ? address : domain
    const name = isPerson ? fromName || address : label.charAt(0).toUpperCase() + label.slice(1)
    const entry = found.get(term) ?? { name, about: isPerson ? name : domain, count: 0, unread: 0 }
    entry.count++
    if (!seen) entry.unread++
    found.set(term, entry)
  }
  return [...found]
    .filter(([, { count }]) => count >= least)
    .map(([term, { name, about, count, unread }]) => {
      const still = unread && !PERSONAL.has(term.split('@')[1] ?? '') ? `, ${unread} still unread` : ''
      return { name, from: [term], count, reason: `${count} messages from ${about}${still}` }
    })
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name))
    .slice(0, most)
}
