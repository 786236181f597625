// The parts of the studio that are found by their file names: commands, dialogs, panels and the groups of the ribbon.
import type { ComponentType, ReactNode } from 'react'
import type { DrawCommand, DrawMenu } from './commands.ts'
import type { DrawEditor } from './editor.ts'

interface CommandModule {
  commands: readonly DrawCommand[]
  menus?: readonly DrawMenu[]
}
/** `<name>.dialog.tsx`, the default export: shown while the state's `dialog` has its id. */
export interface DrawDialog {
  id: string
  title: string | ((props: Readonly<Record<string, unknown>>) => string)
  width?: number
  /** It shows in the drawing what it would do, so it stands beside it. */
  besideWork?: true
  Body: ComponentType<{ editor: DrawEditor; props: Readonly<Record<string, unknown>>; onClose: () => void }>
}
/** `<name>.panel.tsx`, the default export: floats beside the artwork, and has its button at the foot of the tool rail. */
export interface DrawPanel {
  id: string
  title: string
  icon: string
  order: number
  width?: number
  /** In the pane at the right instead. */
  sidePane?: true
  Body: ComponentType<{ editor: DrawEditor }>
}
export type DrawRibbonTab = 'home' | 'path' | 'arrange' | 'transform' | 'artboard'
/** `<name>.ribbon.tsx`, the default export: controls that stand together in a tab. A tab without any is not shown. */
export interface DrawRibbonGroup {
  id: string
  tab: DrawRibbonTab
  order: number
  /** In the first tab: shown while a tool that paints is in hand, in the place of what is about objects. */
  whilePainting?: true
  render: (editor: DrawEditor) => ReactNode
}

const commandFiles = import.meta.glob<CommandModule>('../**/*.commands.ts', { eager: true })
const dialogFiles = import.meta.glob<DrawDialog>('../**/*.dialog.tsx', { eager: true, import: 'default' })
const panelFiles = import.meta.glob<DrawPanel>('../**/*.panel.tsx', { eager: true, import: 'default' })
const ribbonFiles = import.meta.glob<DrawRibbonGroup>('../**/*.ribbon.tsx', { eager: true, import: 'default' })

interface Known {
  commands: readonly DrawCommand[]
  byId: ReadonlyMap<string, DrawCommand>
  menus: readonly DrawMenu[]
}
let known: Known | undefined

// Put together at the first question, not while the files still load each other.
function registry(): Known {
  if (known) return known
  const modules = Object.keys(commandFiles)
    .sort()
    .map((name) => commandFiles[name] as CommandModule)
  const commands = modules.flatMap((module) => module.commands)
  const byId = new Map(commands.map((command) => [command.id, command]))
  if (byId.size < commands.length) {
    const twice = commands.filter((command) => byId.get(command.id) !== command).map(({ id }) => id)
    throw new Error(`Two commands of the drawing studio have one id: ${twice.join(', ')}`)
  }
  known = { commands, byId, menus: modules.flatMap(({ menus = [] }) => menus) }
  return known
}
export const commandById = (id: string): DrawCommand | undefined => registry().byId.get(id)
export const allCommands = (): readonly DrawCommand[] => registry().commands
export const allMenus = (): readonly DrawMenu[] => registry().menus

const inOrder = <Item extends { id: string; order: number }>(files: Record<string, Item>): Item[] =>
  Object.values(files).sort((a, b) => a.order - b.order || a.id.localeCompare(b.id))
export const dialogById = (id: string): DrawDialog | undefined => Object.values(dialogFiles).find((dialog) => dialog.id === id)
export const drawPanels = (): readonly DrawPanel[] => inOrder(panelFiles)
export const ribbonGroups = (tab: DrawRibbonTab): readonly DrawRibbonGroup[] => inOrder(ribbonFiles).filter((group) => group.tab === tab)
