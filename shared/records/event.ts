// The immutable record of what happened, and what rests on it: relationships, decisions and health.

export type EventCategory = 'user' | 'system'
export interface ContextEvent {
  /** The reader's cursor; never given anew. */
  seq: number
  id: string
  /** In the past tense, such as `WidgetCreated`. */
  eventType: string
  category: EventCategory
  objectId: string | null
  deskId: string | null
  currentState: unknown
  changeSummary: string | null
  /** ISO-8601. */
  recordedAt: string
  actor: string
  organisationId: string
  correlationId: string | null
}
export interface ObjectEventInput {
  eventType: string
  category: EventCategory
  objectId: string | null
  deskId: string | null
  currentState?: unknown
  changeSummary?: string | null
  organisationId?: string
  actor?: string
  correlationId?: string | null
}

export interface RelationshipEvidence {
  kind: string
  id: string
  excerpt: string
  weight: number
}
export interface Relationship {
  id: string
  type: string
  sourceId: string
  targetId: string
  directed: boolean
  state: 'active' | 'rejected'
  strength: number
  confidence: number
  discoveredBy: string | null
  confirmedBy: string | null
  evidence: RelationshipEvidence[]
  organisationId: string
  createdAt: string
  updatedAt: string
}

export type DecisionState = 'proposed' | 'approved' | 'superseded' | 'cancelled'
export interface DecisionOwner {
  kind: string
  id: string
  displayName: string
}
export interface Decision {
  id: string
  title: string
  decisionStatement: string
  description: string
  decisionOwner: DecisionOwner
  state: DecisionState
  relatedObjectIds: string[]
  affectedDeskIds: string[]
  supersededBy: string | null
  createdAt: string
  updatedAt: string
}
export interface DecisionDraft {
  title: string
  decisionStatement?: string
  description?: string
  relatedObjectIds?: string[]
  affectedDeskIds?: string[]
  /** "proposed" when absent. */
  state?: 'proposed' | 'approved'
  /** The user when absent. */
  owner?: DecisionOwner
}
export interface DecisionRisk {
  decision: Decision
  atRisk: boolean
  riskyObjectIds: string[]
}

export type HealthState = 'current' | 'changed' | 'attention-required' | 'decision-risk'
export interface HealthSnapshot {
  objectId: string
  state: HealthState
  /** 0 to 1. */
  materiality: number
  changedEventCount: number
  decisionsAtRisk: Decision[]
}
