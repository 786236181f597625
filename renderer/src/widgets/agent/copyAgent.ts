// The same agent once more beside it, with another profile: both work on the same widgets and can be compared.
import { findFreeSpot } from '../../../../shared/placement/overlaps.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { parseWireConfig, serializeAgentContent } from '../../lib/agentContent.ts'
import { type AgentProfile, useAgentProfileStore } from '../../lib/agentProfiles.ts'
import { looseObstacles } from '../../lib/deskGeometry/sections.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'

const GAP = 40

/** `drafted`: a profile that is not saved yet. */
export async function copyAgentWithProfile({ id }: Widget, profileId: string, drafted?: AgentProfile): Promise<void> {
  await flushDrafts(id)
  const agent = widgetById(id)
  if (!agent) return
  if (drafted) useAgentProfileStore.getState().upsert(drafted)
  const { taskId, title, x, y, width, height, parentSectionId } = agent
  const { instruction, trigger, intervalSec, enabled, ...destination } = parseWireConfig(agent.content)
  const { destinationWidgetId, destinationMode, destinationAutoApply } = destination
  const content = serializeAgentContent({
    ...parseWireConfig(''),
    ...{ instruction, trigger, intervalSec, enabled, destinationWidgetId, destinationMode, destinationAutoApply, profileId },
  })
  const { links, create: connect, update } = useWidgetLinkStore.getState()
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    const store = useWidgetStore.getState()
    const wanted = { x: x + (width || 340) + GAP, y, width: width || 340, height }
    // In a section places are relative, and shown as they are.
    const spot = parentSectionId ? wanted : findFreeSpot(wanted, looseObstacles(store.widgets))
    const place = { ...spot, width, height, parentSectionId }
    const copy = await store.create({ taskId, kind: 'agent', title: title || 'Agent', content, ...place })
    store.setActive(copy.id)
    for (const { sourceWidgetId, targetWidgetId, type, verb } of links) {
      if (sourceWidgetId !== id && targetWidgetId !== id) continue
      const ends = sourceWidgetId === id ? ([copy.id, targetWidgetId] as const) : ([sourceWidgetId, copy.id] as const)
      const link = await connect(...ends, taskId, type)
      if (link && verb) await update(link.id, { verb })
    }
  } finally {
    endBatch('Copy the agent')
  }
}
