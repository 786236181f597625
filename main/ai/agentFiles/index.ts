// Agents that are Markdown files in a folder of the user's: listed, written, asked about an idea of a mind map, and kept account of.
import type { AgentListing } from '../../../bridge/families/mindmap.ts'
import { platform } from '../../platform/contract.ts'
import { findAgentsDirectory, listAvailableAgents } from './folder.ts'
import { splitFrontmatter } from './frontMatter.ts'

export { createAgent } from './create.ts'
export { invokeAgent } from './invoke.ts'
export { recordAgentOutcome, statsForSlug, undoLastApply } from './records.ts'
export { suggestAgentsForNode } from './suggest.ts'

export const listAgents = (): AgentListing => listAvailableAgents((text) => splitFrontmatter(text).frontmatter)

/** Shows the agents folder in the system's file manager, and nothing else that a page may name. */
export async function revealAgentsFolder(path: string): Promise<{ ok: true } | { ok: false; error: string }> {
  if (findAgentsDirectory()?.path !== path) return { ok: false, error: 'That is not the folder of agents.' }
  return (await platform().system.reveal(path)) ? { ok: true } : { ok: false, error: 'The file manager did not open.' }
}
