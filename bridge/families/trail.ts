// What happened on a desk.
import type { ActivityEvent } from '../../shared/records/focus.ts'
import { call, nullable, number, object, type Page, string } from '../family.ts'

export type TrailSummary = { ok: true; summary: string; eventCount: number } | { ok: false; error: string; needsApiKey?: true }

export const trail = {
  /** False when the entry only repeats the last one. */
  record: call<(entry: { taskId: string | null; kind: string; payload?: Record<string, unknown> }) => boolean>([object]),
  recent: call<(deskId: string | null, sinceMs: number, limit: number) => ActivityEvent[]>([nullable(string), number, number]),
  summarize: call<(deskId: string | null, sinceMs: number) => TrailSummary>([nullable(string), number]),
}

declare module '../api.ts' {
  interface Api {
    readonly trail: Page<typeof trail>
  }
}
