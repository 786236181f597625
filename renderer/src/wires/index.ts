// What flows between the widgets of a desk, and the agents that work on it.
export { type AgentAttribution, useAgentRunStore } from './agentRuns.ts'
export { isOwnWriting, takesWriting } from './proposeWrite.ts'
export { runAgentWidget, stopAgentWidget } from './runAgents.ts'
