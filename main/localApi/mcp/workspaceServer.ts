// The one server that outside agents meet: the workspace with all its tools.
import { workspaceDeps } from '../deps/index.ts'
import { calendarTools } from '../tools/calendar.ts'
import { contactTools } from '../tools/contacts.ts'
import { deskTools } from '../tools/desks.ts'
import { documentTools } from '../tools/documents.ts'
import { fileTools } from '../tools/files.ts'
import { flowTools } from '../tools/flows.ts'
import { knowledgeTools } from '../tools/knowledge.ts'
import { mailTools } from '../tools/mail.ts'
import { meetingTools } from '../tools/meetings.ts'
import { reportTools } from '../tools/reports.ts'
import { tableTools } from '../tools/tables.ts'
import { widgetFileTools } from '../tools/widgetFiles.ts'
import { widgetTools } from '../tools/widgets.ts'
import { wireTools } from '../tools/wires.ts'
import { workItemTools } from '../tools/workItems.ts'
import { TOOL_ORDER } from './order.ts'
import { resources } from './resources.ts'
import type { McpServerSpec, McpTool } from './types.ts'

const all: readonly McpTool[] = [
  ...deskTools,
  ...widgetTools,
  ...wireTools,
  ...workItemTools,
  ...documentTools,
  ...widgetFileTools,
  ...tableTools,
  ...knowledgeTools,
  ...fileTools,
  ...calendarTools,
  ...meetingTools,
  ...contactTools,
  ...mailTools,
  ...flowTools,
  ...reportTools,
]
export const workspaceTools: readonly McpTool[] = all.toSorted((a, b) => TOOL_ORDER.indexOf(a.name) - TOOL_ORDER.indexOf(b.name))

export const workspaceServer = (version: string): McpServerSpec => ({
  name: 'ombrix',
  version,
  tools: workspaceTools,
  onWrite: (tool, objectId, summary, { client }) => workspaceDeps.recordAgentWrite({ tool: tool.name, objectId, summary, client }),
  resources,
})
