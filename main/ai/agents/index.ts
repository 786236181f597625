// Agents that live on desks: each has a standing instruction, reads what is wired into it and writes for what it is wired to.
export { describeWidgetForAgent } from './describe.ts'
export { runAgentWidget, stopAgentWidget } from './onDesk.ts'
export { designAgentProfile } from './profile.ts'
