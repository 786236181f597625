import type { EditorCommand } from '../../editorKit/index.ts'
import type { DesignSession } from './session.ts'

/** What menus, strips and rail are given. */
export interface DesignContext {
  session: DesignSession
  commands: ReadonlyMap<string, EditorCommand>
  readOnly: boolean
}
