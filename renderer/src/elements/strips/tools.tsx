// What the strips of an editor that holds elements lean on: the open page and the editor's own commands.
import { createContext, useContext, useSyncExternalStore } from 'react'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { CommandButton, commandState, type EditorCommand } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import type { ElementHost } from '../host.ts'
import styles from './strips.module.css'

export type ElementDialog = 'crop' | 'chart-link'

export interface ElementTools {
  host: ElementHost
  /** Begins the test ids of its controls, as "slides" in "slides-opacity". */
  name: string
  /** By the names that the strips use: "bold", "front", "al". One that the editor does not have is left out. */
  command: (id: string) => EditorCommand | undefined
  openDialog: (dialog: ElementDialog, elementId: string) => void
  closeDialog: () => void
  /** The panel with the `CellsPanel`. */
  toggleCells: () => void
}

export const NO_SELECTION = 'Select something first.'

const Tools = createContext<ElementTools | null>(null)
export const ElementToolsProvider = Tools.Provider

export function useElementTools(): ElementTools {
  const tools = useContext(Tools)
  if (!tools) throw new Error('This stands outside an editor with elements.')
  return tools
}

/** Drawn anew only when the answer is another one, so `read` gives the same object for the same state. */
export function useElements<T>(read: (host: ElementHost) => T): T {
  const { host } = useElementTools()
  return useSyncExternalStore(host.store.subscribe, () => read(host))
}

/** The one selected element, when it is of that type. */
export function useSingle<T extends SlideElement['type']>(type: T): Extract<SlideElement, { type: T }> | undefined {
  const element = useElements((host) => host.single)
  return element?.type === type ? (element as Extract<SlideElement, { type: T }>) : undefined
}

export function ToolButton({ id }: { id: string }) {
  const { name, command: find } = useElementTools()
  const command = find(id)
  useElements(() => commandState(command))
  return command && <CommandButton command={command} testid={`${name}-bar-${id}`} />
}

/** Says before a field what its number is; the field itself has a name of its own. */
export const Sign = ({ text, icon }: { text?: string; icon?: string }) => (
  <span className={styles.sign} aria-hidden="true">
    {icon ? <SymbolIcon name={icon} size={16} /> : text}
  </span>
)
