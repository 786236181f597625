// The editor of written documents. Load it when one is first shown: it brings the text library with it.
export type { DocEditorProps } from './DocEditor.tsx'
export type { DocCommenting, DocReply, DocThread } from './panes/CommentsPane.tsx'

export const loadDocEditor = () => import('./DocEditor.tsx')
