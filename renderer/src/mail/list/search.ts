// Looks for words in everything that has been read, while they are typed.
import { useEffect, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { InboxItem, MailSearchFilter, MailSyncProgress } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { formatShortMonth } from '../../lib/dates.ts'
import { useMailStore } from '../store/mailStore.ts'

const PAUSE_MS = 180
const AGAIN_MS = 3000
export const MOST_RESULTS = 200

export interface MailSearch {
  text: string
  filter: MailSearchFilter
  setText(text: string): void
  setFilter(filter: MailSearchFilter): void
  clear(): void
  active: boolean
  /** null until the first answer. The best first. */
  results: InboxItem[] | null
  /** There are more than can be shown. */
  isCut: boolean
  coverage: MailSyncProgress | null
  error: string | null
}

export const isNarrowed = ({ from, unreadOnly, flaggedOnly, withAttachments, sinceDays }: MailSearchFilter): boolean =>
  Boolean(from?.length || unreadOnly || flaggedOnly || withAttachments || sinceDays)

const nothing = { results: null, isCut: false, coverage: null, error: null }

export function useMailSearch(): MailSearch {
  const [text, setText] = useState('')
  const [filter, setFilter] = useState<MailSearchFilter>({})
  const [found, setFound] = useState<Pick<MailSearch, 'results' | 'isCut' | 'coverage' | 'error'>>(nothing)
  const active = text.trim() !== '' || isNarrowed(filter)
  const moves = useMailStore((state) => state.moves)

  // biome-ignore lint/correctness/useExhaustiveDependencies: what was moved meanwhile has another place, or another number
  useEffect(() => {
    if (!active) return setFound(nothing)
    let isWanted = true
    let timer: ReturnType<typeof setTimeout>
    const look = async () => {
      const answer = await api.mail
        .searchStored(text, filter, { limit: MOST_RESULTS + 1 })
        .catch((error: unknown) => ({ ok: false as const, error: error instanceof Error ? error.message : String(error) }))
      if (!isWanted) return
      if (!answer.ok) return setFound({ ...nothing, results: [], error: answer.error })
      const { items, coverage } = answer
      setFound({ results: items.slice(0, MOST_RESULTS), isCut: items.length > MOST_RESULTS, coverage, error: null })
      // Older mail is still arriving, and may hold what is looked for.
      if (coverage.connected && !coverage.headersComplete) timer = setTimeout(look, AGAIN_MS)
    }
    timer = setTimeout(look, PAUSE_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [active, text, filter, moves])

  const clear = () => {
    setText('')
    setFilter({})
  }
  return { text, filter, setText, setFilter, clear, active, ...found }
}

export function describeSearchCoverage(progress: MailSyncProgress, matches: number, isCut = false): string {
  const { connected, messages, headersComplete, oldestDate, withoutText } = progress
  if (!connected) return 'No mailbox connected.'
  const found = `${isCut ? 'More than ' : ''}${counted(matches, 'match', 'matches')} in`
  if (headersComplete) {
    const unread = withoutText ? ` · the text of ${withoutText.toLocaleString()} is still to be read` : ''
    return `${found} all ${messages.toLocaleString()} messages${unread}`
  }
  const back = oldestDate ? ` back to ${formatShortMonth(oldestDate)}` : ''
  return `${found} ${messages.toLocaleString()} messages${back} · still reading older mail`
}
