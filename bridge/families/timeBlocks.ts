// Blocks of planned time.
import type { DeleteScope, TimeBlock, TimeBlockDraft, TimeBlockPatch } from '../../shared/records/timeBlock.ts'
import { any, call, number, object, optional, type Page, string } from '../family.ts'

/** `origin`: "sync" for what another device did. */
export const timeBlocks = {
  list: call<(fromMs: number, toMs: number) => TimeBlock[]>([number, number], { channel: 'timeblocks:list' }),
  /** The tasks and desks that have time to come, however far ahead. */
  planned: call<() => string[]>(null, { channel: 'timeblocks:planned' }),
  create: call<(draft: TimeBlockDraft, origin?: string) => TimeBlock>([object, optional(string)], { channel: 'timeblocks:create' }),
  update: call<(id: string, patch: TimeBlockPatch, origin?: string) => TimeBlock | null>([string, object, optional(string)], {
    channel: 'timeblocks:update',
  }),
  delete: call<(id: string, scope?: DeleteScope, origin?: string) => boolean>([string, optional(any), optional(string)], {
    channel: 'timeblocks:delete',
  }),
  /** What a deletion of that scope took away. */
  restore: call<(id: string, scope?: DeleteScope) => TimeBlock | null>([string, optional(any)], { channel: 'timeblocks:restore' }),
}

declare module '../api.ts' {
  interface Api {
    readonly timeBlocks: Page<typeof timeBlocks>
  }
}
