// What files add to the sheet editor by being there: commands in `*.commands.ts`, floating panels in `*.panel.tsx`, dialogs in
// `*.dialog.tsx`, and cards beside the cells in `*.cards.tsx`, anywhere below this area.
import type { ComponentType } from 'react'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import type { EditorCommand } from '../../editorKit/index.ts'
import type { SheetActions } from './actions.ts'
import type { SheetSession } from './session.ts'

export interface CommandContext {
  session: SheetSession
  actions: SheetActions
}
export interface SheetCommandsPart {
  commands: (context: CommandContext) => readonly EditorCommand[]
}

export interface SheetPanel {
  id: string
  title: string
  icon: string
  width?: number
  pinnable?: boolean
  /** Also a button of the rail. */
  rail?: { order: number; readOnlySafe?: boolean }
  Body: ComponentType<{ onClose: () => void }>
}

/** Opened by `session.openDialog(id, props)`; it reads the session itself. */
export interface SheetDialog {
  id: string
  Dialog: ComponentType<{ onClose: () => void; props: Readonly<Record<string, unknown>> }>
}

/** Cards of the open tab, such as its pivots. */
export interface SheetCards {
  order: number
  count: (sheet: Sheet) => number
  Cards: ComponentType<{ sheet: Sheet }>
}

const listOf = <T>(files: Record<string, T>): T[] => Object.values(files)

export const sheetCommandParts = (): readonly SheetCommandsPart[] =>
  listOf(import.meta.glob<SheetCommandsPart>('../**/*.commands.ts', { eager: true }))
export const sheetPanels = (): readonly SheetPanel[] =>
  listOf(import.meta.glob<{ panel: SheetPanel }>('../**/*.panel.tsx', { eager: true })).map(({ panel }) => panel)
export const sheetDialogs = (): readonly SheetDialog[] =>
  listOf(import.meta.glob<{ dialog: SheetDialog }>('../**/*.dialog.tsx', { eager: true })).map(({ dialog }) => dialog)
export const sheetCards = (): readonly SheetCards[] =>
  listOf(import.meta.glob<{ cards: SheetCards }>('../**/*.cards.tsx', { eager: true }))
    .map(({ cards }) => cards)
    .sort((one, other) => one.order - other.order)
