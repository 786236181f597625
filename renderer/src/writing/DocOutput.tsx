// A written document to be read only, inside another one.
import { useLayoutEffect, useRef } from 'react'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import { readOnlyText } from '../lib/richText/readOnlyText.ts'
import richText from '../lib/richText/richText.module.css'
import styles from './DocOutput.module.css'

export default function DocOutput({ body, onShape }: DocumentOutputProps) {
  const place = useRef<HTMLDivElement>(null)
  const report = useRef(onShape)
  report.current = onShape
  useLayoutEffect(() => {
    place.current?.replaceChildren(readOnlyText(body))
  }, [body])
  useLayoutEffect(() => {
    const own = place.current
    if (!own) return
    const observer = new ResizeObserver(() => report.current({ height: own.offsetHeight }))
    observer.observe(own)
    return () => observer.disconnect()
  }, [])
  return (
    <div className={styles.sheet} inert>
      <div ref={place} className={`${richText.text} ${styles.text}`} />
    </div>
  )
}
