// Something the user did that may mean a work item is finished.
export interface SignalInput {
  kind: 'focus_finished' | 'block_completed' | 'desk_closed' | 'chat_message_sent' | (string & {})
  targetKind?: 'work_item' | 'desk' | 'conversation' | (string & {}) | null
  targetRef?: string | null
  payload?: string | null
}
export interface WorkItemSignal {
  id: string
  kind: string
  targetKind: string | null
  targetRef: string | null
  occurredAt: number
  payload: string | null
}
export type SignalOutcome = 'completed' | 'dismissed' | 'ignored'
export interface SignalMatch {
  promptedAt: number | null
  outcome: SignalOutcome | null
}
