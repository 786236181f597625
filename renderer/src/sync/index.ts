// What other areas use of syncing.
export { syncWorkspaceOnce } from './pass.ts'
export { askForWorkspace, useOtherOwner } from './workspaceQuestion.ts'
