// Reads a captured text and keeps what the user makes of it until it is filed.
import { useCallback, useEffect, useRef, useState } from 'react'
import type { NamedPerson, PersonQuestion } from '../../../shared/workItems/capture.ts'
import type { ItemMention } from '../../../shared/workItems/mentions.ts'
import { api } from '../lib/api/index.ts'
import type { CaptureSource } from '../lib/services/captureConsole.ts'
import { usePeopleStore } from '../lib/stores/people.ts'
import { fileCapture } from './fileCapture.ts'
import { othersOf } from './people.ts'
import {
  cutTitle,
  type Due,
  dueChoiceOf,
  dueTimeOf,
  proposeAsGiven,
  proposeFromAnswer,
  proposeFromList,
  type TriageProposal,
} from './proposal.ts'

const LONG_NOTES = 80
/** How long filing waits for tidier words that are on their way. */
const PATIENCE = 700

export type Question = { kind: 'when'; phrase: string } | ({ kind: 'people' } & PersonQuestion)
interface Triage {
  proposal: TriageProposal | null
  /** What the user wrote themselves; nothing may write over it. */
  ownTitle: string | null
  ownNotes: string | null
  /** The words before they were tidied, while the tidier ones are shown. */
  tidied: { title: string; notes: string } | null
  /** The notes shown say all that was typed. */
  isCleaned: boolean
  due: Due
  /** The chosen desk; null until one was chosen. */
  place: string | null
  urgency: string
  tags: string[]
  mentions: ItemMention[]
  question: Question | null
  busy: boolean
  error: string
}
const blank: Triage = {
  proposal: null,
  ownTitle: null,
  ownNotes: null,
  tidied: null,
  isCleaned: false,
  due: { choice: 'someday', day: '' },
  place: null,
  urgency: 'normal',
  tags: [],
  mentions: [],
  question: null,
  busy: false,
  error: '',
}

/** What was made of words that are not filed yet: who only went back to them finds all of it again. */
let left: { text: string; notes: string; state: Triage } | null = null

export function useTriage(text: string, notes: string, source: CaptureSource | null) {
  const [state, setState] = useState(blank)
  const latest = useRef(state)
  latest.current = state
  const tidying = useRef<Promise<unknown>>(Promise.resolve())
  const made = useRef(new Map<number, string>())
  const isFiled = useRef(false)
  const set = useCallback((part: Partial<Triage> | ((before: Triage) => Partial<Triage>)) => {
    setState((before) => ({ ...before, ...(typeof part === 'function' ? part(before) : part) }))
  }, [])

  useEffect(() => {
    let isCurrent = true
    const take: typeof set = (part) => isCurrent && set(part)
    made.current = new Map()
    const known = left?.text === text && left.notes === notes ? left.state : null
    left = null
    setState(known ?? blank)
    const { attempted, load } = usePeopleStore.getState()
    if (!attempted) void load()

    const takePeople = (found: readonly NamedPerson[], asked: PersonQuestion | null) => {
      const { people, question } = othersOf(found, asked)
      take(({ mentions, question: open }) => ({
        mentions: [
          ...mentions,
          ...people
            .filter(({ id }) => !mentions.some((one) => one.kind === 'person' && one.id === id))
            .map(({ id, title }): ItemMention => ({ kind: 'person', id, title })),
        ],
        question: open ?? (question && { kind: 'people', ...question }),
      }))
    }
    const scan = (words: string) =>
      api.workItems.scanPeople(words).then(
        ({ people, clarify }) => takePeople(people, clarify),
        () => {},
      )
    const tidy = (title: string, given: string) => {
      tidying.current = api.workItems.proposeCleanup(title, given || undefined).then(
        (better) => {
          if (!better) return
          take(({ proposal, ownTitle, ownNotes }) => {
            if (!proposal) return {}
            const next = { ...proposal, title: ownTitle ?? cutTitle(better.title), notes: ownNotes ?? (better.note || proposal.notes) }
            const isCleaned = ownNotes === null && !!better.note
            return { proposal: next, tidied: { title: proposal.title, notes: proposal.notes }, isCleaned }
          })
        },
        () => {},
      )
    }

    async function read() {
      const intent = source?.intentClass
      if (intent) {
        const proposal = proposeFromList(text, notes, intent) ?? proposeAsGiven(text, notes, intent)
        take({ proposal })
        void scan(`${text}\n${notes}`)
        if (!proposal.secondaries.length && proposal.notes.length >= LONG_NOTES) tidy(proposal.title, proposal.notes)
        return
      }
      try {
        const answer = await api.workItems.classify(text)
        const proposal = proposeFromAnswer(answer, notes)
        take({
          proposal,
          due: dueChoiceOf(answer.dueAt, Date.now()),
          tags: [...answer.tags],
          question: !answer.dueAt && answer.clarify ? { kind: 'when', phrase: answer.clarify.phrase } : null,
        })
        takePeople(answer.people, answer.personClarify)
        if (notes.trim()) void scan(notes)
        if (isCurrent) tidy(text, notes.trim())
      } catch {
        take({ error: 'Could not classify that. Try again.' })
      }
    }
    if (!known) void read()
    return () => {
      isCurrent = false
      const { current: state } = latest
      if (state.proposal && !isFiled.current) left = { text, notes: state.ownNotes ?? notes, state: { ...state, busy: false, error: '' } }
    }
  }, [text, notes, source, set])

  /** Null when nothing was filed; the panel then says why. */
  const file = async (asTyped: boolean, parentId: string | null) => {
    if (!latest.current.proposal || latest.current.busy) return null
    set({ busy: true, error: '' })
    try {
      if (!asTyped) await Promise.race([tidying.current, new Promise((done) => setTimeout(done, PATIENCE))])
      // The tidier words reach the state with the next drawing.
      await new Promise((done) => setTimeout(done))
      const { proposal, ownNotes, isCleaned, due, urgency, tags, mentions } = latest.current
      if (!proposal) return null
      const dueAt = dueTimeOf(due, Date.now())
      if (due.choice === 'date' && !dueAt) {
        set({ error: 'That date is not complete yet.' })
        return null
      }
      const filing = {
        proposal,
        text,
        notes,
        editedNotes: ownNotes,
        isCleaned,
        asTyped,
        dueAt,
        urgency,
        tags,
        mentions,
        parentId,
        source,
      }
      const filed = await fileCapture(filing, made.current)
      isFiled.current = true
      return filed
    } catch (error) {
      set({ error: (error instanceof Error && error.message) || 'Could not file that. Try again.' })
      return null
    } finally {
      set({ busy: false })
    }
  }
  return { ...state, set, file }
}
