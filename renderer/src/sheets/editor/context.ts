// What the strips of the bar and the items of the rail are given. It stays the same object while the selection moves, or a menu
// would close under the pointer.
import type { EditorCommand } from '../../editorKit/index.ts'
import type { SheetActions } from './actions.ts'
import type { SheetSession } from './session.ts'

export interface SheetContext {
  session: SheetSession
  actions: SheetActions
  commands: ReadonlyMap<string, EditorCommand>
  readOnly: boolean
  togglePanel: (id: string) => void
  isPanelOpen: (id: string) => boolean
}
