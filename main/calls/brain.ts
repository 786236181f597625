import type { brain } from '../../bridge/families/brain.ts'
import { ingestWorkspaceIntoBrain } from '../knowledge/brain/ingest.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof brain> = { ingestWorkspace: ingestWorkspaceIntoBrain }
