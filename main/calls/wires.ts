import type { wires } from '../../bridge/families/wires.ts'
import { runTransform } from '../ai/features/transformWire.ts'
import { isWidgetForAll, wiredText } from '../knowledge/content/index.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof wires> = {
  readSource: wiredText,
  runTransform(sourceId, targetId, verb, liveText) {
    return runTransform(String(sourceId), String(targetId), String(verb), typeof liveText === 'string' ? liveText : undefined)
  },
  isForAll: (sourceId, targetId) => [sourceId, targetId].every(isWidgetForAll),
}
