// A drawing to be looked at only, inside another document or on a desk: its first artboard as one picture.
import { useEffect, useMemo, useRef, useState } from 'react'
import { normalizeDrawDoc } from '../../../shared/draw/doc/normalise.ts'
import { drawDocToSvg, exportArtboard } from '../../../shared/draw/render/svg.ts'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import { withOwnFonts } from '../lib/pastePayload/drawMarkup.ts'
import styles from './DrawOutput.module.css'

export default function DrawOutput({ body, title, onShape }: DocumentOutputProps) {
  const report = useRef(onShape)
  report.current = onShape
  const { aspect, svg } = useMemo(() => {
    const doc = normalizeDrawDoc(body)
    const { w, h } = exportArtboard(doc, doc.activeArtboardId)
    return { svg: drawDocToSvg(doc, { artboardId: doc.activeArtboardId }), aspect: h / w }
  }, [body])
  const [shown, setShown] = useState(svg)
  useEffect(() => {
    if (!svg.includes('<text')) return setShown(svg)
    let isOver = false
    void withOwnFonts(svg).then((whole) => isOver || setShown(whole))
    return () => {
      isOver = true
    }
  }, [svg])
  // As the source of a picture it can neither run nor load anything, and its gradients meet no others.
  const source = useMemo(() => URL.createObjectURL(new Blob([shown], { type: 'image/svg+xml' })), [shown])
  useEffect(() => () => URL.revokeObjectURL(source), [source])
  useEffect(() => report.current({ aspect }), [aspect])
  return <img className={styles.output} src={source} alt={title || 'Drawing'} draggable={false} />
}
