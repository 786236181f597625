// The editor of written documents. Load it when one is first shown: it brings the text library with it.
export { commentTextIndex, positionsOf } from './comments/anchors.ts'
export type { DocEditorProps } from './DocEditor.tsx'
export type { DocCommenting, DocReply, DocThread } from './panes/CommentsPane.tsx'

/** A text that several people write in. */
export const loadLiveWriting = () => import('./live/LiveWrittenDocument.tsx')
export const loadCommentsPane = () => import('./panes/CommentsPane.tsx')
