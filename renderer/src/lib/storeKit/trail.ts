// Leaves a line in the activity log of a desk. It never fails towards whoever calls it.
import { api } from '../api/index.ts'

export interface TrailPayloads {
  widget_added: { widgetId: string; kind: string; title: string; content: string }
  chat_sent: { preview: string }
  session_started: { kind: string; plannedSeconds: number; sessionId: string }
  session_ended: { sessionId: string; outcome: string; actualSeconds: number; plannedSeconds: number }
  task_switched: { fromTaskId: string | null; toTaskId: string | null; fromTitle: string | null; toTitle: string | null }
}

export function recordTrail<K extends keyof TrailPayloads>(kind: K, deskId: string, payload: TrailPayloads[K]): void {
  try {
    Promise.resolve(api.trail.record({ taskId: deskId, kind, payload })).catch(() => {})
  } catch {
    // The log is a help, never a hindrance.
  }
}
