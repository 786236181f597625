// What other areas use of syncing.
export { type FolderEdit, onFolderEdits } from './live/folderEntries.ts'
export { syncWorkspaceOnce } from './pass.ts'
export { syncWholeWorkspace } from './wholePass.ts'
export { askForWorkspace, useOtherOwner } from './workspaceQuestion.ts'
