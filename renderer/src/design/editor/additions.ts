// What other parts of page layout add to the editor. A file named `*.addition.ts` or `*.addition.tsx` anywhere below `design/` exports
// `addition`; nobody edits a list.
import type { ComponentType } from 'react'
import type { EditorCommand, RailItem } from '../../editorKit/index.ts'
import type { DesignContext } from './context.ts'
import type { DesignSession } from './session.ts'

export interface DesignPanel {
  /** Also its rail item: "panel-preflight" for "preflight". */
  id: string
  title: string
  icon: string
  width?: number
  pinnable?: boolean
  /** In the tool rail; panels without a place are opened by a command. */
  order?: number
  Body: ComponentType
}
export interface DesignPane {
  id: string
  title: string
  icon: string
  /** Stands in the tool rail too. */
  inRail?: boolean
  Body: ComponentType
}
export type DesignMenuId = 'edit' | 'insert' | 'layout' | 'tools' | 'help'

export interface DesignAddition {
  panels?: readonly DesignPanel[]
  panes?: readonly DesignPane[]
  /** By the id that `session.openDialog` is given. */
  dialogs?: Readonly<Record<string, ComponentType<{ onClose: () => void }>>>
  /** Their ids begin with "ds-". */
  commands?: (session: DesignSession) => readonly EditorCommand[]
  /** Ids without "ds-"; null is a line. They follow what the menu has. */
  menus?: Partial<Record<DesignMenuId, readonly (string | null)[]>>
  railItems?: readonly RailItem<DesignContext>[]
}

const files = import.meta.glob<{ addition?: DesignAddition }>('../**/*.addition.{ts,tsx}', { eager: true })
let known: readonly DesignAddition[] | undefined

/** Read at the first question, not while the files still load each other. */
export function designAdditions(): readonly DesignAddition[] {
  known ??= Object.values(files).flatMap(({ addition }) => addition ?? [])
  return known
}
