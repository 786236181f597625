// What menus, strips, rail and panels of a diagram are given.
import type { EditorCommand } from '../../editorKit/index.ts'
import type { DiagramSession } from './session.ts'

export interface DiagramContext {
  session: DiagramSession
  commands: ReadonlyMap<string, EditorCommand>
  readOnly: boolean
  /** Stands inside something else, which has room for one page. */
  singlePage: boolean
  /** The window's own buttons do not lie over it there. */
  onDesk: boolean
}
