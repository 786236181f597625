// Questions to a model, for every feature:
//   const client = getClient()
//   if (!client) return { ok: false, needsApiKey: true, error: NO_ANTHROPIC_KEY }
//   const message = await client.messages.create({ model: resolveModel('document'), system, messages, max_tokens: 4000 })
// Errors carry whole sentences for the user. `testing/` has a client that answers from prepared replies.
export type { AiMessage, AiRequest, AiTurn } from '../../../shared/ai/messages.ts'
export { replyText } from '../../../shared/ai/messages.ts'
export {
  getClient,
  getCloudClient,
  invalidateAnthropicClient,
  routedClient,
} from './client.ts'
export { askCloudForNonLocalFeature } from './dispatch.ts'
export { type CloudGrant, localOnlyActive, withCloudGrant } from './grants.ts'
export { LocalUnavailableError, NO_ANTHROPIC_KEY, NO_CLOUD_SET_UP } from './refusals.ts'
export {
  anyLocalRouting,
  effectiveRouteFor,
  getModelMode,
  resolveCloudModel,
  resolveModel,
  routeForPurpose,
  routeModel,
  setModelMode,
} from './routing.ts'
export type { AiClient, AiStream, RoutedAiClient } from './types.ts'
