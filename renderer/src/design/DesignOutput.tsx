// A design to be looked at only, inside another document: its pages one by one.
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { normalizeDesignBody } from '../../../shared/design/body.ts'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import styles from './DesignOutput.module.css'
import { PageView } from './page/PageView.tsx'
import './fonts.css'

export default function DesignOutput({ body, width, onShape }: DocumentOutputProps) {
  const design = useMemo(() => normalizeDesignBody(body), [body])
  const [index, setIndex] = useState(design.activePage)
  const report = useRef(onShape)
  report.current = onShape
  const aspect = design.height / design.width
  useLayoutEffect(() => report.current({ aspect }), [aspect])
  const last = design.pages.length - 1
  const at = Math.min(index, last)
  return (
    <div className={styles.output}>
      <PageView design={design} index={at} width={width} />
      {last > 0 && (
        <div className={styles.controls}>
          <IconButton small icon="chevron_left" label="Previous page" disabled={at === 0} onClick={() => setIndex(at - 1)} />
          {at + 1} / {last + 1}
          <IconButton small icon="chevron_right" label="Next page" disabled={at === last} onClick={() => setIndex(at + 1)} />
        </div>
      )}
    </div>
  )
}
