// What the inbox on this computer holds as a whole: the window has loaded only the newest of it.
import { useEffect, useMemo, useState } from 'react'
import type { InboxRules } from '../../../../shared/mailFilter.ts'
import type { InboxItem, MailCount, MailOverview } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { asDone, asRead, useMailStore } from './mailStore.ts'
import { type MailScope, useMailTagStore } from './tagStore.ts'

/** Several changes in a row, such as a page that arrives and is marked as read, are one look. */
const PAUSE_MS = 150
const AGAIN_MS = 30_000

/** Reads again whenever the list or the tags change. `older`: until the answer is there, that to another question will do. */
function useRead<T>(read: () => Promise<T | null>, key: string, older = false): T | null {
  const [found, setFound] = useState<{ key: string; value: T } | null>(null)
  const messages = useMailStore((state) => state.messages)
  const moves = useMailStore((state) => state.moves)
  const tags = useMailTagStore((state) => state.tags)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for what is read
  useEffect(() => {
    let isWanted = true
    let again: ReturnType<typeof setInterval> | undefined
    const look = () =>
      void read().then(
        (value) => isWanted && value && setFound({ key, value }),
        (error) => console.error('[mail] the stored inbox could not be read:', error),
      )
    const timer = setTimeout(() => {
      look()
      // Older mail goes on arriving here from the server.
      again = setInterval(() => document.hasFocus() && look(), AGAIN_MS)
    }, PAUSE_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
      clearInterval(again)
    }
  }, [key, messages, moves, tags])
  return found && (older || found.key === key) ? found.value : null
}

/** null until it is known. The server knows how many there are long before all of them are here. */
export function useOverview(): MailOverview | null {
  const overview = useRead(() => api.mail.overview(), 'overview')
  const total = useMailStore((state) => state.total)
  const unread = useMailStore((state) => state.unread)
  if (!overview || unread === null || total <= overview.inbox.count) return overview
  return { ...overview, inbox: { count: total, unread } }
}

const NOBODY: readonly InboxItem[] = []
/** All letters of the conversations that these belong to. */
export function useConversations(uids: readonly number[]): readonly InboxItem[] {
  const read = async () => {
    if (!uids.length) return NOBODY
    const answer = await api.mail.conversations([...uids])
    if (!answer.ok) throw new Error(answer.error)
    return answer.items
  }
  const found = useRead(read, uids.join(' '), true)
  const messages = useMailStore((state) => state.messages)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list is a new one whenever a message was read
  return useMemo(() => (found ? asRead(found) : NOBODY), [found, messages])
}

/** How many messages some rules let through; null until it is known. */
export function useCountByRules(rules: Partial<InboxRules> | null): number | null {
  return useRead(async () => {
    const answer = rules && (await api.mail.listPart({ rules }, 1))
    return answer?.ok ? answer.count : null
  }, JSON.stringify(rules))
}

export interface InboxPart extends MailCount {
  items: InboxItem[]
}
/** The messages of a tag, or those without one; null for the whole inbox, whose pages come from the server. */
export function useInboxPart(scope: MailScope, limit: number): InboxPart | null {
  const messages = useMailStore((state) => state.messages)
  const part = useRead(
    async () => {
      if (scope.kind === 'inbox') return null
      const answer = await api.mail.listPart(scope.kind === 'tag' ? { tagId: scope.id } : { unsorted: true }, limit)
      if (!answer.ok) throw new Error(answer.error)
      return answer
    },
    scope.kind === 'inbox' ? '' : `${scope.kind} ${'id' in scope ? scope.id : ''} ${limit}`,
  )
  if (!part || scope.kind === 'inbox') return null
  // What the window knows of a message is newer.
  const loaded = new Map(messages.map((message) => [message.uid, message]))
  return { ...part, items: asDone(part.items).map((item) => loaded.get(item.uid) ?? item) }
}
