// A design to be looked at only, inside another document: its pages one by one.
import { useLayoutEffect, useMemo, useRef } from 'react'
import { normalizeDesignBody } from '../../../shared/design/body.ts'
import { PagedOutput } from '../editorKit/index.ts'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import { PageView } from './page/PageView.tsx'
import './fonts.css'

export default function DesignOutput({ body, width, onShape }: DocumentOutputProps) {
  const design = useMemo(() => normalizeDesignBody(body), [body])
  const report = useRef(onShape)
  report.current = onShape
  const aspect = design.height / design.width
  useLayoutEffect(() => report.current({ aspect }), [aspect])
  return (
    <PagedOutput noun="page" count={design.pages.length} first={design.activePage}>
      {(at) => <PageView design={design} index={at} width={width} />}
    </PagedOutput>
  )
}
