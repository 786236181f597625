// What the pieces of an open document share.
import type { Editor } from '@tiptap/core'
import { createContext, useContext } from 'react'
import type { HeadingStyles } from '../../../shared/writing/headingStyles.ts'
import type { DocPageSetup } from '../../../shared/writing/pageSetup.ts'
import type { EditorCommand } from '../editorKit/index.ts'

export interface DocSession {
  editor: Editor
  readOnly: boolean
  commands: ReadonlyMap<string, EditorCommand>
  page: DocPageSetup
  setPage: (patch: Partial<DocPageSetup>) => void
  headingStyles: HeadingStyles
  setHeadingStyles: (styles: HeadingStyles) => void
  pageView: boolean
  /** The panels that float over the text. */
  panels: readonly string[]
  togglePanel: (id: string) => void
  suggesting: boolean
  setSuggesting: (on: boolean) => void
  focusMode: boolean
}

const Session = createContext<DocSession | null>(null)
export const DocSessionProvider = Session.Provider

export function useDocSession(): DocSession {
  const session = useContext(Session)
  if (!session) throw new Error('This stands outside a document editor.')
  return session
}

export function commandOf(commands: ReadonlyMap<string, EditorCommand>, id: string, who: string): EditorCommand {
  const command = commands.get(id)
  if (!command) throw new Error(`${who}: no command "${id}" in the registry`)
  return command
}
