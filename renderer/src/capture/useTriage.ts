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
/** What the words say by themselves. */
interface Reading {
  proposal: TriageProposal
  due: Due
  tags: readonly string[]
}
interface Triage {
  proposal: TriageProposal | null
  /** What is otherwise by now, the user chose. */
  reading: Reading | null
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
  /** The people whom the words name. */
  named: readonly string[]
  question: Question | null
  busy: boolean
  error: string
}
const blank: Triage = {
  proposal: null,
  reading: null,
  ownTitle: null,
  ownNotes: null,
  tidied: null,
  isCleaned: false,
  due: { choice: 'someday', day: '' },
  place: null,
  urgency: 'normal',
  tags: [],
  mentions: [],
  named: [],
  question: null,
  busy: false,
  error: '',
}

/** What was made of words that are not filed yet: who only went back to them finds all of it again. */
let left: { text: string; notes: string; state: Triage } | null = null

/** What was chosen apart from what the words said: it stays when they are put right. */
function beginCorrected({ ownTitle, place, urgency, mentions, named }: Triage): Triage {
  const isChosen = ({ id }: ItemMention) => !named.includes(id)
  const refused = named.filter((id) => !mentions.some((one) => one.id === id))
  return { ...blank, ownTitle: ownTitle || null, place, urgency, mentions: mentions.filter(isChosen), named: refused }
}
const isAnswered = ({ candidates }: PersonQuestion, mentions: readonly ItemMention[]) =>
  candidates.some(({ id }) => mentions.some((one) => one.id === id))
function withChoices(next: Reading, { proposal, reading, ownTitle, due, tags }: Triage): Partial<Triage> {
  if (!proposal || !reading) return { ...next, tags: [...next.tags] }
  const { due: read, tags: readTags } = reading
  const isDayChosen = due.choice !== read.choice || due.day !== read.day
  const isKindChosen = proposal.picked !== reading.proposal.picked
  const refused = readTags.filter((tag) => !tags.includes(tag))
  const chosen = tags.filter((tag) => !readTags.includes(tag))
  return {
    proposal: {
      ...next.proposal,
      title: ownTitle || next.proposal.title,
      ...(isKindChosen && { picked: proposal.picked, confidence: 1 }),
    },
    due: {
      ...next.due,
      ...(isDayChosen && { choice: due.choice, day: due.day }),
      ...(due.time !== read.time && { time: due.time }),
    },
    tags: [...new Set([...next.tags.filter((tag) => !refused.includes(tag)), ...chosen])],
  }
}

/** `isCorrected`: the user went back to the words that were read last, and put them right. */
export function useTriage(text: string, notes: string, source: CaptureSource | null, isCorrected: boolean) {
  const [state, setState] = useState(blank)
  /** Ahead of what is drawn. */
  const latest = useRef(state)
  const reading = useRef<Promise<unknown>>(Promise.resolve())
  const tidying = useRef<Promise<unknown>>(Promise.resolve())
  const made = useRef(new Map<number, string>())
  const isFiled = useRef(false)
  const set = useCallback((part: Partial<Triage> | ((before: Triage) => Partial<Triage>)) => {
    latest.current = { ...latest.current, ...(typeof part === 'function' ? part(latest.current) : part) }
    setState(latest.current)
  }, [])

  useEffect(() => {
    let isCurrent = true
    const take: typeof set = (part) => isCurrent && set(part)
    made.current = new Map()
    const known = left?.text === text && left.notes === notes ? left.state : null
    const corrected = isCorrected ? left : null
    left = null
    set(known ?? (corrected ? beginCorrected(corrected.state) : blank))
    const { attempted, load } = usePeopleStore.getState()
    if (!attempted) void load()

    const takePeople = (found: readonly NamedPerson[], asked: PersonQuestion | null) => {
      const { people, question } = othersOf(found, asked)
      take(({ mentions, named, question: open }) => ({
        mentions: [
          ...mentions,
          ...people
            .filter(({ id }) => !named.includes(id) && !mentions.some((one) => one.kind === 'person' && one.id === id))
            .map(({ id, title }): ItemMention => ({ kind: 'person', id, title })),
        ],
        named: [...named, ...people.map(({ id }) => id)],
        question: open ?? (question && !isAnswered(question, mentions) ? { kind: 'people', ...question } : null),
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

    const takeReading = (reading: Reading) => take({ ...withChoices(reading, corrected?.state ?? blank), reading })

    async function read() {
      const intent = source?.intentClass
      if (intent) {
        const proposal = proposeFromList(text, notes, intent) ?? proposeAsGiven(text, notes, intent)
        takeReading({ proposal, due: blank.due, tags: [] })
        void scan(`${text}\n${notes}`)
        if (!proposal.secondaries.length && proposal.notes.length >= LONG_NOTES) tidy(proposal.title, proposal.notes)
        return
      }
      try {
        const answer = await api.workItems.classify(text)
        const proposal = proposeFromAnswer(answer, notes)
        takeReading({ proposal, due: dueChoiceOf(answer.dueAt, Date.now()), tags: answer.tags })
        const isOpen = !answer.dueAt && answer.clarify
        take(({ due }) => ({ question: isOpen && due.choice === 'someday' ? { kind: 'when', phrase: isOpen.phrase } : null }))
        takePeople(answer.people, answer.personClarify)
        if (notes.trim()) void scan(notes)
        if (isCurrent) tidy(text, notes.trim())
      } catch {
        take({ error: 'Could not classify that. Try again.' })
      }
    }
    reading.current = known ? Promise.resolve() : read()
    return () => {
      isCurrent = false
      const { current: state } = latest
      if (isFiled.current) return
      left = state.proposal ? { text, notes: state.ownNotes ?? notes, state: { ...state, busy: false, error: '' } } : corrected
    }
  }, [text, notes, source, isCorrected, set])

  /** Null when nothing was filed; the panel then says why. */
  const file = async (asTyped: boolean, parentId: string | null) => {
    if (latest.current.busy) return null
    set(({ proposal, error }) => ({ busy: true, error: proposal ? '' : error }))
    try {
      await reading.current
      if (!asTyped) await Promise.race([tidying.current, new Promise((done) => setTimeout(done, PATIENCE))])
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
