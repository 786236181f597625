// What the core reads out of a captured text. The window shows it as a proposal.
import type { IntentClass } from './intents.ts'

export interface SecondaryCapture {
  text: string
  intentClass: IntentClass
  trigger: string
  title: string
  dueAt: string | null
}
export interface NamedPerson {
  id: string
  title: string
}
export interface PersonQuestion {
  phrase: string
  candidates: (NamedPerson & { hint: string })[]
}
export interface PeopleScan {
  people: NamedPerson[]
  /** A name that several people have. */
  clarify: PersonQuestion | null
}
export interface CaptureClassification {
  intentClass: IntentClass
  /** 0 to 1. */
  confidence: number
  title: string
  /** ISO text in UTC. */
  dueAt: string | null
  /** A deadline was named that gives no date. */
  clarify: { kind: 'deadline'; phrase: string } | null
  via: 'rules' | 'model' | 'fallback'
  secondaries: SecondaryCapture[]
  people: NamedPerson[]
  personClarify: PersonQuestion | null
  tags: string[]
}

export interface PlanCandidate {
  id: string
  title: string
  context: string
}
export interface PlanSelection {
  /** Best first. */
  ids: string[]
  note: string | null
  via: 'model' | 'fallback'
}
export interface CleanupProposal {
  title: string
  note: string
}
