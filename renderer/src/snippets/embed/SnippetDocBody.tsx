// The text of a saved piece, to be read only. Live pieces inside it are shown live as well.
import { getSchema, type JSONContent } from '@tiptap/core'
import { DOMSerializer, type Schema } from '@tiptap/pm/model'
import { type ComponentType, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { prepareTree } from '../../lib/richText/body.ts'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import richText from '../../lib/richText/richText.module.css'
import styles from './embed.module.css'

let schema: Schema | undefined

interface Inner {
  id: string
  dom: HTMLElement
}

/** `Embed` draws the snippets inside this one: it draws texts itself, and so comes from above. */
export default function SnippetDocBody({ content, Embed }: { content: readonly DocNode[]; Embed: ComponentType<{ snippetId: string }> }) {
  const place = useRef<HTMLDivElement>(null)
  const [inner, setInner] = useState<readonly Inner[]>([])
  const [isBlank, setBlank] = useState(false)
  useLayoutEffect(() => {
    const own = place.current
    if (!own) return
    schema ??= getSchema(buildDocEditorExtensions({ interactive: false }))
    const node = schema.nodeFromJSON(prepareTree({ type: 'doc', content: structuredClone(content) as JSONContent[] }, schema))
    own.replaceChildren(DOMSerializer.fromSchema(schema).serializeFragment(node.content))
    const places = [...own.querySelectorAll<HTMLElement>('[data-snippet-embed]')]
    for (const dom of places) dom.replaceChildren()
    setInner(places.map((dom) => ({ id: dom.dataset.snippetEmbed ?? '', dom })))
    setBlank(!own.textContent?.trim() && !places.length && !own.querySelector('img, table, hr, [data-widget-embed], [data-office-embed]'))
  }, [content])
  return (
    <>
      <div ref={place} data-snippet-text="" className={`${richText.text} ${styles.text}`} />
      {isBlank && <p className={styles.quiet}>This snippet has no renderable content.</p>}
      {inner.map(({ id, dom }, at) => createPortal(<Embed snippetId={id} />, dom, `${at}:${id}`))}
    </>
  )
}
