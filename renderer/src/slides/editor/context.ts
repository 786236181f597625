import type { EditorCommand } from '../../editorKit/index.ts'
import type { SlidesSession } from './session.ts'

/** What menus, strips and rail are given. */
export interface SlidesContext {
  session: SlidesSession
  commands: ReadonlyMap<string, EditorCommand>
  readOnly: boolean
}
