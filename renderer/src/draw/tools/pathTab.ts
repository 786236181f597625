// Where the options of the tools for paths are: in the ribbon's tab for them.
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonTab } from '../core/registry.ts'
import type { DrawStudioState } from '../core/state.ts'

const WANTED = 'ribbon.tab'
interface WantedTab {
  tab: DrawRibbonTab
}

/** A record of its own each time: asked for again, it opens again. */
export const openRibbonTab = (editor: DrawEditor, tab: DrawRibbonTab): void =>
  editor.set(({ toolState }) => ({ toolState: { ...toolState, [WANTED]: { tab } satisfies WantedTab } }))
export const openPathTab = (editor: DrawEditor): void => openRibbonTab(editor, 'path')
export const wantedTab = ({ toolState }: DrawStudioState): WantedTab | undefined => toolState[WANTED] as WantedTab | undefined
