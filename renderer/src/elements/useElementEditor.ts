// What an editor of elements gives to the window around it: its commands, what it prints, and what was typed when the window goes.
import { useEffect, useMemo, useRef } from 'react'
import { type EditorCommand, takeKeysFromNowhere } from '../editorKit/index.ts'
import { settleDocument } from '../lib/documentSaver/documentSaver.ts'
import { type PrintRequest, providePrintRequest } from '../lib/documents/actions.ts'
import { onFlush } from '../lib/link/flush.ts'
import { offerEditorCommands } from '../lib/services/commandPalette.ts'
import type { ElementSession, ElementState } from './session.ts'
import type { ElementTools } from './strips/tools.tsx'

interface ElementEditor<State extends ElementState, Step> {
  session: ElementSession<State, Step>
  documentId: string
  commands: ReadonlyMap<string, EditorCommand>
  /** Its commands stand in the palette under this word. */
  noun: string
  icon: string
  /** Begins the test ids of its strips. */
  name: string
  /** The editor's own command by the name that the strips have for it. */
  commandId: (id: string) => string
  onDesk: boolean
  /** Without it the document has no way to the printer. */
  print?: (() => Promise<PrintRequest>) | undefined
}

export function useElementEditor<State extends ElementState, Step>(options: ElementEditor<State, Step>): ElementTools {
  const { session, documentId, commands, noun, icon, onDesk } = options
  const latest = useRef(options)
  latest.current = options
  const canPrint = !!options.print

  // Whoever merely looks at another window goes on typing afterwards; whoever quits does not.
  useEffect(
    () =>
      onFlush(() => {
        if (document.visibilityState === 'hidden') return
        session.settle()
        return settleDocument(documentId)
      }),
    [session, documentId],
  )
  useEffect(
    () =>
      offerEditorCommands(
        noun,
        [...commands.values()].map((command) => ({
          id: command.id,
          label: command.label,
          icon: command.icon ?? icon,
          hint: command.group ?? '',
          run: command.run,
        })),
        onDesk ? documentId : undefined,
      ),
    [commands, noun, icon, onDesk, documentId],
  )
  useEffect(() => (onDesk ? undefined : takeKeysFromNowhere(() => session.stage.current)), [session, onDesk])
  useEffect(() => {
    if (!canPrint) return
    return providePrintRequest(documentId, () => {
      session.settle()
      return latest.current.print?.() ?? null
    })
  }, [session, documentId, canPrint])

  return useMemo<ElementTools>(
    () => ({
      host: session,
      name: latest.current.name,
      command: (id) => commands.get(latest.current.commandId(id)),
      openDialog: (dialog, elementId) => session.openDialog(dialog, elementId),
      closeDialog: () => session.closeDialog(),
      toggleCells: () => session.togglePanel('cells'),
    }),
    [session, commands],
  )
}
