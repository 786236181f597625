// An idea as a desk of its own, or as a task under the desk that holds the map.
import type { MindMapNode } from '../../../../shared/mindmap/content.ts'
import { recordNodeCanvasOrigin } from '../../lib/services/deskRequests.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'

export async function deskFromIdea(idea: MindMapNode, parentId: string): Promise<string> {
  const draft = { kind: 'task' as const, parentId, title: idea.label || 'Untitled', description: idea.rationale ?? '' }
  return (await useNodeStore.getState().create(draft)).id
}

/** `path`: the ideas above it. */
export function openCanvas(deskId: string, idea: MindMapNode, path: readonly MindMapNode[], mindmapWidgetId: string) {
  const { nodes, activeTaskId } = useNodeStore.getState()
  recordNodeCanvasOrigin(deskId, {
    sourceTaskId: activeTaskId ?? '',
    sourceTaskTitle: nodes.find(({ id }) => id === activeTaskId)?.title || 'Mind map',
    mindmapWidgetId,
    nodeId: idea.id,
    nodeLabel: idea.label,
    nodePath: path.map(({ label }) => label),
  })
  openDeskById(deskId)
}
