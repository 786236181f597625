// For tests of AI features: `answerWith(['reply'])` stands in for every client; `startProviderServer()` lets the real ones
// speak with a server on this computer.
export { type ProviderReply, type ProviderServer, startProviderServer } from './providerServer.ts'
export { answerWith, type ScriptedClient, type ScriptedReply, scriptedClient } from './scriptedClient.ts'
