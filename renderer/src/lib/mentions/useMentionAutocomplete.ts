// "@" in a plain text field: offers what can be mentioned and puts the chosen one into the text.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { findMentionQuery, type MentionQuery, mentionToken } from '../../../../shared/mentions/mentions.ts'
import { api } from '../api/index.ts'
import { personName } from '../services/personName.ts'
import { useDocumentsStore } from '../stores/documents.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { usePeopleStore } from '../stores/people.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { type MentionCandidate, type MentionSources, searchMentionCandidates } from './candidates.ts'

export interface MentionAutocomplete {
  open: boolean
  candidates: readonly MentionCandidate[]
  activeIndex: number
  onInput(text: string, caret: number): void
  /** True when the key was for the list. */
  onKeyDown(event: KeyboardEvent): boolean
  choose(candidate: MentionCandidate): void
  close(): void
}

/** Everything is read when somebody types "@", not before. */
function useSources(isAsked: boolean): () => MentionSources {
  const [tables, setTables] = useState<readonly { id: string; title: string }[]>([])
  const documents = useDocumentsStore((state) => (isAsked ? state.list : null))
  const nodes = useNodeStore((state) => (isAsked ? state.nodes : null))
  const people = usePeopleStore((state) => (isAsked ? state.people : null))
  useEffect(() => {
    if (!isAsked) return
    if (!useNodeStore.getState().nodes.length) void useNodeStore.getState().refresh()
    void useDocumentsStore
      .getState()
      .refresh()
      .catch(() => {})
    if (!usePeopleStore.getState().attempted) void usePeopleStore.getState().load()
    api.tables.list().then(setTables, () => {})
  }, [isAsked])
  return () => ({
    nodes: nodes ?? [],
    widgets: useWidgetStore.getState().widgets,
    documents: [...(documents ?? []), ...tables.map(({ id, title }) => ({ id, title, docType: 'table' }))],
    people: (people ?? []).map((person) => ({ accountId: person.accountId, name: personName(person), email: person.email })),
  })
}

export function useMentionAutocomplete(
  text: string | (() => string),
  onChange: (text: string, caret: number) => void,
): MentionAutocomplete {
  const [query, setQuery] = useState<MentionQuery | null>(null)
  const [activeIndex, setActiveIndex] = useState(0)
  const sources = useSources(!!query)
  /** Where the "@" stands whose list was closed with Escape: it stays closed while the typing goes on there. */
  const dismissed = useRef(-1)
  const latest = useRef(query)
  latest.current = query
  const candidates = query ? searchMentionCandidates(sources(), query.query) : []
  const open = !!query && candidates.length > 0
  const active = Math.min(activeIndex, candidates.length - 1)

  const close = () => setQuery(null)
  const choose = ({ kind, id, title, taskId }: MentionCandidate) => {
    if (!query) return
    const whole = typeof text === 'function' ? text() : text
    const token = `${mentionToken({ kind, id, title, taskId })} `
    close()
    onChange(whole.slice(0, query.start) + token + whole.slice(query.end).replace(/^ /, ''), query.start + token.length)
  }
  return {
    open,
    candidates,
    activeIndex: active,
    close,
    choose,
    onInput(value, caret) {
      const next = findMentionQuery(value, caret)
      const before = latest.current
      if (!next) dismissed.current = -1
      else if (next.start === dismissed.current) return
      if (next?.query === before?.query && next?.start === before?.start) return
      setQuery(next)
      setActiveIndex(0)
    },
    onKeyDown(event) {
      if (!open || event.nativeEvent.isComposing) return false
      const candidate = candidates[active]
      if (event.key === 'ArrowDown') setActiveIndex((active + 1) % candidates.length)
      else if (event.key === 'ArrowUp') setActiveIndex((active - 1 + candidates.length) % candidates.length)
      else if ((event.key === 'Enter' || event.key === 'Tab') && candidate) choose(candidate)
      else if (event.key === 'Escape') {
        dismissed.current = query.start
        close()
      } else return false
      event.preventDefault()
      event.stopPropagation()
      return true
    },
  }
}
