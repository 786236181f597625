// The editor of sheets: the open workbook inside the frame that all office editors have.
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { keepSame } from '../../../../shared/liveDocuments/keepSame.ts'
import { normalizeSheetBody, type SheetBody } from '../../../../shared/sheets/body.ts'
import {
  EmbeddingDocument,
  isInDialog,
  KeyboardShortcutsDialog,
  SharedSteps,
  takeKeysFromNowhere,
  useLiveBody,
} from '../../editorKit/index.ts'
import { type BodyReader, settleDocument } from '../../lib/documentSaver/documentSaver.ts'
import { type ReadyBody, readyBodyOf, readyBodySoon } from '../../lib/documentSaver/readyBody.ts'
import { providePrintRequest } from '../../lib/documents/actions.ts'
import type { DocumentEditorProps } from '../../lib/documents/editors.tsx'
import { nameAfterFile } from '../../lib/documents/imported.ts'
import { useNewerBodies } from '../../lib/documents/newerBody.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { offerEditorCommands } from '../../lib/services/commandPalette.ts'
import { useToday } from '../../lib/useToday.ts'
import { chartSnapshots } from '../charts/snapshots.ts'
import { FormulaAids } from '../entry/FormulaAids.tsx'
import { buildSheetPrintModel } from '../tools/printModel.ts'
import { createSheetActions } from './actions.ts'
import { buildCellsCommands } from './commands.ts'
import type { SheetContext } from './context.ts'
import { acceptDrag, takeDrop } from './drops.ts'
import { commitEdit, typeText } from './editing.ts'
import styles from './editor.module.css'
import { exportFile, importFile, isOneOfSeveral, withEveryCell } from './files.ts'
import { GridHost } from './GridHost.tsx'
import { answerMove } from './heads.ts'
import { keepTyped } from './keepTyped.ts'
import { readLiveSheets } from './liveSheets.ts'
import { MoveFormulasConfirm } from './MoveFormulasConfirm.tsx'
import { sheetCards, sheetCommandParts, sheetDialogs } from './parts.ts'
import { SheetFind } from './SheetFind.tsx'
import { SheetShell } from './SheetShell.tsx'
import { SheetTabStrip } from './SheetTabStrip.tsx'
import { SheetSession, SheetSessionProvider, sheetOf, useSheet, useSheetSession } from './session.ts'
import type { Step } from './state.ts'
import { announceEditor, leaveTo, placesIn, recallSteps, rememberSteps, succeed, takeBack } from './succession.ts'
import { addTab, deleteTab, renameTab, showTab } from './tabs.ts'

const NO_PANES: NonNullable<DocumentEditorProps['panes']> = []

/** A long sheet is a value a cell: the core would read each of them, and answer nobody meanwhile. */
function newBody(read: () => SheetBody): BodyReader {
  let ready: ReadyBody | undefined
  const reader: BodyReader = (takes) => (takes?.ready ? (ready ?? readyBodyOf(read())) : read())
  reader.whenReady = async () => {
    ready = await readyBodySoon(read())
  }
  return reader
}

export function SheetEditor(props: DocumentEditorProps) {
  const { documentId, documentOps, readOnly = false, onDesk = false, panes = NO_PANES, live } = props
  const latest = useRef(props)
  latest.current = props
  const [session] = useState(() => {
    // On a desk nobody types before choosing a cell, and the sheet shows its beginning.
    const place = onDesk ? {} : { places: placesIn(documentId) }
    if (live) {
      const history = new SharedSteps<Step>(live, (step, body) => ({ ...step, body: readLiveSheets(body) }))
      const onChange = (next: SheetBody) => latest.current.onChange(next)
      const shared = new SheetSession(readLiveSheets(live.body), { readOnly, onChange, history, ...place })
      shared.people = live.people
      return shared
    }
    announceEditor(documentId)
    const stored = withEveryCell(normalizeSheetBody(props.body))
    const history = readOnly ? null : recallSteps(documentId, stored)
    return new SheetSession(stored, {
      readOnly,
      onChange: (next) => latest.current.onChange(newBody(() => next)),
      ...(history && { history }),
      ...place,
    })
  })
  useLiveBody(live, {
    take: (body) => session.takeIn(readLiveSheets(body)),
    place: () => ({ page: session.sheet.id, items: [session.state.active.r, session.state.active.c].map(String) }),
    follow: (run) => session.store.subscribe(run),
    go({ page, items }) {
      session.switchTab(session.state.body.sheets.findIndex(({ id }) => id === page))
      const [r = 0, c = 0] = items.map(Number)
      session.select({ r, c })
      session.focus()
    },
  })
  const readStored = (body: unknown) => keepSame(session.state.body, withEveryCell(normalizeSheetBody(body)))
  useNewerBodies(
    documentId,
    live ? null : ({ body, shown }) => session.takeStored(readStored(body), session.state.edit ? readStored(shown) : undefined),
  )
  useEffect(() => {
    if (!onDesk && !isInDialog()) session.focus()
    const onVisible = () => document.visibilityState === 'visible' && session.refresh()
    document.addEventListener('visibilitychange', onVisible)
    return () => document.removeEventListener('visibilitychange', onVisible)
  }, [session, onDesk])
  const today = useToday()
  const computedOn = useRef(today)
  useEffect(() => {
    if (computedOn.current !== today) session.refresh()
    computedOn.current = today
  }, [session, today])
  useEffect(() => (onDesk ? undefined : takeKeysFromNowhere(() => session.field.current, true)), [session, onDesk])
  // What is being typed belongs to the sheet, however the editor is left. Before the effects of whoever saves it end, or the saver
  // would be closed already and take the change for one that it could not write.
  useLayoutEffect(() => {
    succeed(documentId, session)
    const forget = keepTyped(session, (read) => latest.current.onChange(newBody(read)))
    return () => {
      forget()
      const end = () => {
        commitEdit(session)
        session.end()
        if (!session.readOnly && !live) rememberSteps(documentId, session)
      }
      if (!leaveTo(documentId, session)) return end()
      setTimeout(() => (takeBack(documentId, session) ? end() : session.end()))
    }
  }, [session, documentId, live])

  // Whoever merely looks at another window goes on typing afterwards; whoever quits does not.
  useEffect(
    () =>
      onFlush(() => {
        if (document.visibilityState === 'hidden' || !session.state.edit) return
        commitEdit(session)
        return settleDocument(documentId)
      }),
    [session, documentId],
  )

  const context = useMemo<SheetContext>(() => {
    const actions = createSheetActions(session)
    const { exportPdf } = documentOps ?? {}
    const commands = buildCellsCommands({
      a: actions,
      readOnly,
      importFile: () =>
        importFile(session, (fileName) => void (documentOps && nameAfterFile({ id: documentId, title: latest.current.title }, fileName))),
      exportFile: (format) => exportFile(session, latest.current.title, format),
      exportPdf,
      shortcuts: () => session.openDialog('shortcuts'),
      more: sheetCommandParts().flatMap((part) => part.commands({ session, actions })),
    })
    return {
      session,
      actions,
      commands,
      readOnly,
      togglePanel: (id) => session.togglePanel(id),
      isPanelOpen: (id) => session.state.panels.includes(id),
    }
  }, [session, readOnly, documentOps, documentId])
  const { commands } = context
  const around = useMemo(() => [documentId], [documentId])

  useEffect(
    () =>
      offerEditorCommands(
        'Sheet',
        [...commands.values()].map(({ id, label, icon = 'table_chart', group = '', run }) => ({ id, label, icon, hint: group, run })),
        onDesk ? documentId : undefined,
      ),
    [commands, onDesk, documentId],
  )
  useEffect(
    () =>
      documentOps &&
      providePrintRequest(documentId, () => {
        commitEdit(session)
        const { body } = session.state
        if (isOneOfSeveral(session))
          session.tell(`On paper comes the open sheet, “${sheetOf(body).name}”. The others are printed by themselves.`)
        const sheet = buildSheetPrintModel(body, body.activeSheet, {
          calculator: session.calculator,
          chartSnapshots: chartSnapshots(sheetOf(body), session.cellText),
          widgetNames: session.widgetNames,
        })
        return { app: 'cells', title: latest.current.title || 'Untitled sheet', sheet, paper: 'a4' }
      }),
    [documentId, documentOps, session],
  )

  return (
    <SheetSessionProvider value={session}>
      <EmbeddingDocument value={around}>
        <SheetShell context={context} documentOps={documentOps} panes={panes} bottom={<Bottom />}>
          <div className={styles.work}>
            {/* biome-ignore lint/a11y/noStaticElementInteractions: files and widgets can be dropped here; the menus bring them in as well */}
            <div
              className={styles.cells}
              onDragOver={(event) => acceptDrag(session, event)}
              onDrop={(event) => takeDrop(session, event, documentId)}
            >
              <GridHost commands={commands} />
              <Aids />
              <SheetFind />
            </div>
            <Cards />
          </div>
        </SheetShell>
      </EmbeddingDocument>
      <Dialogs context={context} />
    </SheetSessionProvider>
  )
}
export default SheetEditor

/** Only while a formula is being typed. */
function Aids() {
  const session = useSheetSession()
  const text = useSheet(({ edit, editText }) => (edit && editText.startsWith('=') ? editText : null))
  const isPointing = useSheet(({ point }) => point !== null)
  if (text === null) return null
  return <FormulaAids fieldRef={session.field} text={text} isPointing={isPointing} onText={(next) => typeText(session, next)} />
}

function Bottom() {
  const session = useSheetSession()
  const body = useSheet((state) => state.body)
  const notice = useSheet((state) => state.notice)
  return (
    <>
      {notice && (
        <p role="status" className={styles.notice}>
          {notice}
        </p>
      )}
      <SheetTabStrip
        body={body}
        readOnly={session.readOnly}
        onSwitch={(index) => {
          showTab(session, index)
          session.focus()
        }}
        onAdd={() => {
          addTab(session)
          session.focus()
        }}
        onRename={(index, name, run) => renameTab(session, index, name, run)}
        onDone={() => session.focus()}
        onDelete={(index) => {
          deleteTab(session, index)
          session.focus()
        }}
      />
    </>
  )
}

/** Pivots and the like stand beside the cells they are made of. */
function Cards() {
  const sheet = useSheet(({ body }) => sheetOf(body))
  const kinds = useMemo(sheetCards, [])
  const shown = kinds.filter(({ count }) => count(sheet) > 0)
  if (!shown.length) return null
  return (
    <aside className={styles.cards} aria-label="Charts and summaries">
      {shown.map(({ order, Cards: List }) => (
        <List key={order} sheet={sheet} />
      ))}
    </aside>
  )
}

function Dialogs({ context }: { context: SheetContext }) {
  const session = useSheetSession()
  const open = useSheet((state) => state.dialog)
  const move = useSheet((state) => state.pendingMove)
  const known = useMemo(sheetDialogs, [])
  const close = useCallback(() => {
    session.closeDialog()
    session.focus()
  }, [session])
  if (move) {
    const end = (way: 'fixed' | 'moved' | null) => {
      answerMove(session, way)
      session.focus()
    }
    return (
      <MoveFormulasConfirm kind={move.kind} onAutoFix={() => end('fixed')} onMoveAnyway={() => end('moved')} onCancel={() => end(null)} />
    )
  }
  if (open?.id === 'shortcuts') return <KeyboardShortcutsDialog commands={context.commands.values()} onClose={close} />
  const found = known.find((dialog) => dialog.id === open?.id)
  return found ? <found.Dialog onClose={close} props={open?.props ?? {}} /> : null
}
