// Desks, plans and templates for the tools of outside agents.
import type { Node, NodePatch } from '../../../shared/records/node.ts'
import { createNode, getNode as findNode, listNodes, updateNode as writeNode } from '../../db/nodes.ts'
import { listTemplates, createTemplateFromTask as saveTemplate } from '../../db/templates.ts'
import { listProjectSummaries } from '../../plans/plans.ts'
import { tellDesks, tellWritten } from './notices.ts'
import { isOwn } from './own.ts'

export { listNodes, listProjectSummaries, listTemplates }

export const getNode = (id: string): Node | null => (isOwn('nodes', id) ? findNode(id) : null)

/** At the top level. */
export function createDesk(title: string, description = ''): Node {
  const desk = createNode({ parentId: null, kind: 'task', title, description })
  tellDesks(desk.id)
  return desk
}

export function updateNode(id: string, patch: NodePatch): Node | null {
  const node = writeNode(id, patch)
  tellDesks(id)
  return node
}

export function createTemplateFromTask(deskId: string, name: string, description?: string) {
  const template = saveTemplate(deskId, name, description)
  tellWritten('templates')
  return template
}
