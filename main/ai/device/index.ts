// AI on this device: the seam for an engine, and the requests it can serve.
export { jsonIntent } from './jsonIntent.ts'
export { localContractOf, localUnusableKind, localUnusableReason, toMessage } from './reply.ts'
export { flattenRequest, LocalUnsupportedError, textOf } from './request.ts'
export { runLocal, setLocalTraceSink, type TraceEntry } from './runLocal.ts'
export {
  getLocalRuntime,
  type LocalEngine,
  type LocalGenerateRequest,
  type LocalGenerateResult,
  LocalModelMissingError,
  LocalModelNoMemoryError,
  type LocalRuntime,
  localContextTokens,
  noLocalModelError,
  setLocalRuntime,
} from './runtime.ts'
