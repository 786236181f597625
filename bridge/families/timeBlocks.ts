// Blocks of planned time.
import { any, call, number, object, optional, type Page, string } from '../family.ts'

export const timeBlocks = {
  list: call([number, number], { channel: 'timeblocks:list' }),
  create: call([object, optional(string)], { channel: 'timeblocks:create' }),
  update: call([string, object, optional(string)], { channel: 'timeblocks:update' }),
  delete: call([string, optional(any), optional(string)], { channel: 'timeblocks:delete' }),
}

declare module '../api.ts' {
  interface Api {
    readonly timeBlocks: Page<typeof timeBlocks>
  }
}
