// For tests of AI features.
export { answerWith, type ScriptedClient, type ScriptedReply, scriptedClient } from './scriptedClient.ts'
