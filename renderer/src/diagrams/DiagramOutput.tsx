// A diagram to be looked at only, inside another document: its first page as one picture.
import { useEffect, useMemo, useRef } from 'react'
import { normalizeBody } from '../../../shared/diagrams/body.ts'
import { diagramPageBody } from '../../../shared/diagrams/pages.ts'
import { mapToSvg } from '../../../shared/diagrams/svg/diagram.ts'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import styles from './DiagramOutput.module.css'

export default function DiagramOutput({ body, title, onShape }: DocumentOutputProps) {
  const place = useRef<HTMLDivElement>(null)
  const report = useRef(onShape)
  report.current = onShape
  const picture = useMemo(() => {
    const page = diagramPageBody(normalizeBody(body), 0)
    return page.nodes.length ? mapToSvg(page) : null
  }, [body])
  useEffect(() => {
    const own = place.current
    if (!own || !picture) return
    const { documentElement } = new DOMParser().parseFromString(picture.svg, 'image/svg+xml')
    const svg = document.importNode(documentElement, true)
    svg.setAttribute('width', '100%')
    svg.removeAttribute('height')
    own.replaceChildren(svg)
    report.current({ aspect: picture.height / picture.width })
  }, [picture])
  if (!picture) return <p className={styles.empty}>This diagram is still empty.</p>
  return <div ref={place} className={styles.output} role="img" aria-label={title || 'Diagram'} inert />
}
