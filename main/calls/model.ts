import type { model } from '../../bridge/families/model.ts'
import { getModelMode, setModelMode } from '../ai/runtime/index.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof model> = {
  get: getModelMode,
  set(mode) {
    setModelMode(mode)
    return getModelMode()
  },
}
