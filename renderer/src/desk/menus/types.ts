// What a widget's frame offers to the menu of that widget.
import type { ContextMenuItem } from '../../lib/menu/items.ts'

export interface FrameMenuHooks {
  onRename?: () => void
  onOpenFile?: () => void
  onShare?: () => void
  onPaste?: () => void
  onInsertSnippet?: () => void
  onDuplicateIndependent?: () => void
  onDuplicateSynced?: () => void
  onSaveAsSnippet?: () => void
  onMakeTask?: () => void
  onEjectFromSection?: () => void
  onSaveAsFile?: () => void
  onUnlinkSynced?: () => void
  removal?: 'full' | 'archive-only' | 'none'
}

export interface PressedPoint {
  clientX: number
  clientY: number
}

/** What a body adds to the request when the press was on a part of it. */
export interface MenuDetail {
  selectionText?: string
  granularity?: string
  payload?: Record<string, unknown>
  /** Rows of the body itself. */
  contributions?: readonly ContextMenuItem[]
  renameFirst?: boolean
}
