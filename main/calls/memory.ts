import type { memory } from '../../bridge/families/memory.ts'
import { isObject } from '../../shared/records/common.ts'
import { MEMORY_KINDS, type MemoryInput } from '../../shared/records/memory.ts'
import { addMemory, forgetMemory, listMemories } from '../knowledge/memory/index.ts'
import type { Handlers } from './handlers.ts'
import { asText } from './readArguments.ts'

/** What the window passes is always something that the user stated. */
function readInput(given: unknown): MemoryInput {
  const fields = isObject(given) ? given : {}
  const text = (name: string) => (typeof fields[name] === 'string' ? { [name]: fields[name] } : {})
  return {
    kind: MEMORY_KINDS.find((kind) => kind === fields.kind) ?? 'fact',
    text: asText(fields.text),
    ...text('subject'),
    ...text('due'),
    ...text('sourceRef'),
    source: 'user',
    confidence: 1,
  }
}

export const handlers: Handlers<typeof memory> = {
  list: () => listMemories(),
  remember: (input) => addMemory(readInput(input)),
  forget: forgetMemory,
  extractDocuments: async () => (await import('../knowledge/brain/learn.ts')).extractMemoryFromDocuments(),
}
