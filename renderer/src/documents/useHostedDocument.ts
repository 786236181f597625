// The document behind a widget of a desk: made when there is none yet, saved while it is edited, and followed when others change it.
import { useCallback, useEffect, useId, useRef, useState } from 'react'
import type { DocType, Document } from '../../../shared/records/document.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { api } from '../lib/api/index.ts'
import { type ConflictChoice, DocumentSaver, type NewBody, settleDocument } from '../lib/documentSaver/documentSaver.ts'
import { showNewerBody } from '../lib/documents/newerBody.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { noteWork } from '../lib/undo/workOnDesk.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

export interface HostedDocument {
  document: Document | null
  error: string | null
  conflict: Document | null
  /** Rises when the editor has to start anew. */
  epoch: number
  change: (body: NewBody) => void
  resolve: (choice: ConflictChoice) => void
  rename: (title: string) => void
  /** The editor stands in this one. */
  host: string
}

const COPY_NOTICE = 12_000
const GONE = 'That document is no longer there.'
export const IN_TRASH = 'Moved to the trash.'
/** One document for each widget, however often it is drawn before the first answer. */
const beingMade = new Map<string, Promise<Document>>()

const reasonOf = (error: unknown) => (error instanceof Error && error.message) || 'The document could not be read.'

async function obtain(widget: Widget, docType: DocType, label: string): Promise<Document> {
  if (widget.content) {
    await settleDocument(widget.content)
    const [found, trashed] = await Promise.all([api.documents.get(widget.content), api.documents.listTrashed().catch(() => [])])
    // A widget may come from another device before its document: a new one in its place would spread with the wrong name.
    if (!found) throw new Error(GONE)
    if (trashed.some(({ id }) => id === found.id)) throw new Error(IN_TRASH)
    return found
  }
  let making = beingMade.get(widget.id)
  if (!making) {
    making = api.documents.create({ docType, title: widget.title.trim() || label })
    beingMade.set(widget.id, making)
    making.catch(() => beingMade.delete(widget.id))
    const made = await making
    await useWidgetStore.getState().update(widget.id, { content: made.id })
    return made
  }
  return making
}

export function useHostedDocument(widget: Widget, docType: DocType, label: string): HostedDocument {
  const host = useId()
  const [document, setDocument] = useState<Document | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [conflict, setConflict] = useState<Document | null>(null)
  const [epoch, setEpoch] = useState(0)
  const [arrivals, setArrivals] = useState(0)
  const saver = useRef<DocumentSaver | null>(null)
  const latest = useRef(widget)
  latest.current = widget

  const show = useCallback(
    (next: Document) => {
      void saver.current?.close()
      saver.current = new DocumentSaver(next, {
        onState: (state) => {
          setConflict(state.conflict)
          if (state.failed && !state.saving) {
            void api.documents.get(next.id).then((stored) => stored === null && setError(GONE))
          }
        },
        // Somebody else wrote in another part of it, such as in the shared document that it belongs to.
        onMerged: (body, shown) => {
          if (showNewerBody(next.id, { body, shown }, host)) return
          setDocument((now) => now && { ...now, body })
          setEpoch((before) => before + 1)
        },
      })
      setDocument(next)
      setConflict(null)
      setError(null)
      setEpoch((before) => before + 1)
    },
    [host],
  )

  const { content, id } = widget
  // biome-ignore lint/correctness/useExhaustiveDependencies: the widget's content says which document it is; one that was missing may arrive
  useEffect(() => {
    if (saver.current?.id === content && content) return
    let isCurrent = true
    obtain(latest.current, docType, label).then(
      (found) => isCurrent && show(found),
      (reason) => isCurrent && setError(reasonOf(reason)),
    )
    return () => {
      isCurrent = false
    }
  }, [id, content, docType, show, arrivals])
  // It may be thrown away or brought back elsewhere, such as in another editor on the same desk: what is typed on here would stay in the trash.
  const isListed = useDocumentsStore(({ list }) => list.some((entry) => entry.id === content))
  const isTrashed = useDocumentsStore(({ trashed }) => trashed.some((entry) => entry.id === content))
  const isGone = error === IN_TRASH
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again when one of the lists says something new
  useEffect(() => {
    const isOpen = !isGone && saver.current?.id === content
    if (isOpen ? isListed && !isTrashed : !isGone) return
    let isCurrent = true
    obtain(latest.current, docType, label).then(
      (found) => isCurrent && isGone && show(found),
      (reason) => isCurrent && setError(reasonOf(reason)),
    )
    return () => {
      isCurrent = false
    }
  }, [isListed, isTrashed])
  useEffect(
    () => () => {
      void saver.current?.close()
      saver.current = null
    },
    [],
  )
  useEffect(
    () =>
      api.documents.onChanged(async (changed, bodyRev) => {
        const own = saver.current
        if (own?.id !== changed && changed === latest.current.content) return setArrivals((before) => before + 1)
        const isNews = () => own === saver.current && own?.id === changed && own.isClean && bodyRev > own.revision
        if (!isNews()) return
        const stored = await api.documents.get(changed)
        if (!stored || !isNews()) return
        const shown = own?.shown
        own?.rebase(stored.bodyRev, stored.body)
        setDocument(stored)
        // Beginning anew would take the caret out of somebody's sentence.
        if (!showNewerBody(changed, { body: stored.body, shown }, host)) setEpoch((before) => before + 1)
      }),
    [host],
  )

  // The core renames the document with a widget that is called the same, and prints and exports go by that name.
  const { title } = widget
  const called = useRef(title)
  useEffect(() => {
    const before = called.current
    called.current = title
    if (title === before || !title.trim()) return
    setDocument((now) => (now && (!before.trim() || now.title === before) ? { ...now, title } : now))
  }, [title])

  const change = useCallback((body: NewBody) => {
    noteWork(latest.current.id)
    saver.current?.change(body)
  }, [])
  const resolve = useCallback(
    async (choice: ConflictChoice) => {
      const shown = await saver.current?.resolve(choice)
      if (!shown) return
      const { taskId } = latest.current
      const isShared = useNodeStore.getState().nodes.some(({ id: node, sharedRootId }) => node === taskId && sharedRootId !== null)
      if (choice === 'copy' && isShared) {
        // The others go on in the document that all have. One's own version would take it off their desk.
        const theirs = await api.documents.get(latest.current.content)
        if (theirs) show(theirs)
        const open = { label: 'Open it', run: () => useViewStore.getState().goDocument(shown.id) }
        showNotice({ text: `Your version was saved as "${shown.title}".`, icon: 'description', action: open }, COPY_NOTICE)
        return
      }
      show(shown)
      if (choice === 'copy') await useWidgetStore.getState().update(latest.current.id, { content: shown.id })
    },
    [show],
  )
  const rename = useCallback((title: string) => setDocument((now) => now && { ...now, title }), [])
  return { document, error, conflict, epoch, change, resolve: (choice) => void resolve(choice), rename, host }
}
