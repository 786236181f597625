// Everything that the tools and routes of the local API may do to the workspace: the functions of the window's calls, with the
// notices to the window that the window's own writes need not have.
import * as automation from './automation.ts'
import * as calendar from './calendar.ts'
import * as desks from './desks.ts'
import * as documents from './documents.ts'
import * as journal from './journal.ts'
import * as knowledge from './knowledge.ts'
import * as people from './people.ts'
import * as tables from './tables.ts'
import * as widgets from './widgets.ts'
import * as workItems from './workItems.ts'

export const workspaceDeps = {
  ...desks,
  ...workItems,
  ...widgets,
  ...documents,
  ...tables,
  ...knowledge,
  ...calendar,
  ...people,
  ...automation,
  ...journal,
} as const
export type WorkspaceDeps = typeof workspaceDeps
