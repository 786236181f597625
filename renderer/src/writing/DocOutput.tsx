// A written document to be read only, inside another one.
import { getSchema } from '@tiptap/core'
import { DOMSerializer, type Schema } from '@tiptap/pm/model'
import { useLayoutEffect, useRef } from 'react'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import { emptyTree, prepareTree, treeOfBody } from '../lib/richText/body.ts'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import richText from '../lib/richText/richText.module.css'
import styles from './DocOutput.module.css'

let schema: Schema | undefined

export default function DocOutput({ body, onShape }: DocumentOutputProps) {
  const place = useRef<HTMLDivElement>(null)
  const report = useRef(onShape)
  report.current = onShape
  useLayoutEffect(() => {
    const own = place.current
    if (!own) return
    schema ??= getSchema(buildDocEditorExtensions({ interactive: false }))
    const node = schema.nodeFromJSON(prepareTree(treeOfBody(body) ?? emptyTree(), schema))
    own.replaceChildren(DOMSerializer.fromSchema(schema).serializeFragment(node.content))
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
