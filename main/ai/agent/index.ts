// A goal pursued in rounds: each call is one question to the model, and nothing is kept between them.
export { coerceAgentStatus, enforceAgentStatus, normalizeBlocker, parseAgentEnvelope, parseVerifyResult } from './envelope.ts'
export { stopAgentRun } from './request.ts'
export { readAgentStep, runAgentStep } from './step.ts'
export { verifyAgentGoal } from './verify.ts'
