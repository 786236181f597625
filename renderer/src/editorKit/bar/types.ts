// What the menu bars, strips and rails of all editors are described with.
import type { ReactNode } from 'react'

export interface OfficeMenuItem {
  kind: 'item'
  label: string
  icon?: string
  /** As the platform writes it. */
  shortcut?: string
  /** A second line, also the tooltip: for a disabled item the reason. */
  hint?: string
  disabled?: boolean
  /** Shows a check. */
  active?: boolean
  danger?: boolean
  run: () => unknown
}
export interface OfficeSubmenu {
  kind: 'submenu'
  label: string
  icon?: string
  items: readonly OfficeMenuEntry[]
}
export type OfficeMenuEntry = OfficeMenuItem | { kind: 'sep' } | OfficeSubmenu

export interface OfficeMenu {
  id: string
  label: string
  /** Called each time the menu opens. */
  build: () => readonly OfficeMenuEntry[]
}

/** What every control of a bar takes. In a label, " — " sets off an explanation that only the tooltip shows. */
export interface BarControl {
  label: string
  icon?: string
  /** As the platform writes it. */
  shortcut?: string
  disabled?: boolean
  disabledReason?: string
  /** Stays usable while the editor is read-only. */
  readOnlySafe?: boolean
  testid?: string
  /** What the control is for, such as "font-size". */
  semantic?: string
  /** The id of the element it opens. */
  controls?: string
}

export interface BarMenuItem {
  label: string
  run: () => unknown
  icon?: string
  /** Stands in place of the icon. */
  preview?: ReactNode
  shortcut?: string
  /** Set for items that are a choice. */
  active?: boolean
  disabled?: boolean
  /** Why it is disabled. */
  hint?: string
  testid?: string
}
