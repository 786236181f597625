// Saved pieces of content: kept once, inserted as copies or shown live.
export { openSaveSnippet, openSnippetLibrary, openSnippetSession, type SaveRequest } from './dialogs.ts'
export { saveEditorSelection } from './editorSelection.ts'
export { SnippetEmbed } from './embed/lazyEmbed.tsx'
export { SnippetPlace } from './embed/SnippetPlace.tsx'
export { onShownSnippet, textOfShownSnippet } from './embed/shownTexts.ts'
export { withSnippetTexts } from './embed/withSnippetTexts.ts'
export {
  registerSnippetTarget,
  type SnippetInsertResult,
  type SnippetTarget,
  subscribeSnippetChanged,
  useSnippetStore,
} from './snippetStore.ts'
export { type EditorPlace, insertForTarget, openSnippetsFor, useEditorSnippets } from './useEditorSnippets.ts'
