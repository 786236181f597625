// What an embedded widget or document shows, to be looked at only.
import { Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Document } from '../../../../shared/records/document.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { documentEditorOf, type NaturalShape } from '../../lib/documents/editors.tsx'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { WidgetOutputView } from '../../lib/widgetFrame/InlineWidgetBody.tsx'
import { documentIdOfRef, documentNaturalAspect } from './embed.ts'
import styles from './WorkWidgetEmbed.module.css'

interface EmbedOutputProps {
  widget: Widget
  width: number
  onShape: (shape: NaturalShape) => void
}

export function EmbedOutput({ widget, width, onShape }: EmbedOutputProps) {
  const documentId = documentIdOfRef(widget.id)
  const { width: own, height } = widget
  const report = useRef(onShape)
  report.current = onShape
  useEffect(() => {
    if (!documentId) report.current({ aspect: Math.max(60, height) / Math.max(60, own) })
  }, [documentId, own, height])
  return documentId ? <DocumentOutput documentId={documentId} width={width} onShape={onShape} /> : <WidgetOutputView widget={widget} />
}

/** A document that is being written announces every save. */
const REST = 1000

function DocumentOutput({ documentId, width, onShape }: { documentId: string; width: number; onShape: (shape: NaturalShape) => void }) {
  const [document, setDocument] = useState<Document | null | undefined>(undefined)
  const place = useRef<HTMLDivElement>(null)
  const report = useRef(onShape)
  report.current = onShape

  useLayoutEffect(() => {
    let isCurrent = true
    let timer: ReturnType<typeof setTimeout> | undefined
    let isSeen = true
    let isStale = false
    const read = () => {
      clearTimeout(timer)
      timer = undefined
      isStale = false
      api.documents.get(documentId).then(
        (found) => isCurrent && setDocument(found),
        () => isCurrent && setDocument(null),
      )
    }
    const stop = api.documents.onChanged((id) => {
      if (id !== documentId) return
      isStale = true
      if (isSeen) timer ??= setTimeout(read, REST)
    })
    const observer = new IntersectionObserver(([entry]) => {
      isSeen = !!entry?.isIntersecting
      if (isSeen && isStale) read()
    })
    if (place.current) observer.observe(place.current)
    read()
    return () => {
      isCurrent = false
      clearTimeout(timer)
      observer.disconnect()
      stop()
    }
  }, [documentId])

  const docType = document?.docType
  const body = document?.body
  useEffect(() => {
    const aspect = docType && docType !== 'doc' && docType !== 'sheet' ? documentNaturalAspect(docType, body) : null
    if (aspect) report.current({ aspect })
  }, [docType, body])

  const Output = docType && documentEditorOf(docType)?.Output
  return (
    <div ref={place} className={styles.output}>
      {document === null && <p className={styles.said}>This document is no longer available.</p>}
      {document && !Output && <p className={styles.said}>This document could not be shown. Choose Edit to open it.</p>}
      {document && Output && (
        <ErrorBoundary scope="piece" resetKey={document}>
          <Suspense>
            <Output body={document.body} title={document.title} width={width} onShape={onShape} />
          </Suspense>
        </ErrorBoundary>
      )}
    </div>
  )
}
