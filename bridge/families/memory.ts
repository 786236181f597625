// What the assistant remembers.
import type { MemoryInput, MemoryItem } from '../../shared/records/memory.ts'
import { call, object, type Page, string } from '../family.ts'

export interface Learned {
  /** Documents that were read. */
  scanned: number
  added: number
  reason?: 'no_local_model'
}

export const memory = {
  list: call<() => MemoryItem[]>(null),
  remember: call<(input: Omit<MemoryInput, 'source' | 'confidence'>) => MemoryItem | null>([object]),
  forget: call<(id: string) => boolean>([string]),
  /** Reads the documents for things worth remembering, on this computer alone. */
  extractDocuments: call<() => Learned>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly memory: Page<typeof memory>
  }
}
