// An open editor as a place for saved pieces: those of its own kind as they are, all others converted for it.
import { useEffect, useId, useRef } from 'react'
import { SNIPPET_KINDS, type Snippet, type SnippetKind } from '../../../shared/records/snippet.ts'
import type { InsertMode } from '../../../shared/snippets/kinds.ts'
import { type InsertTarget, insertBody } from '../lib/pastePayload/insertOffer.ts'
import { openSnippetLibrary } from './dialogs.ts'
import { registerSnippetTarget, type SnippetInsertResult } from './snippetStore.ts'

export interface EditorPlace<K extends SnippetKind> {
  /** The editor or its session, by which its commands find the place. */
  of: object
  /** The title of what is open; "This deck" without one. */
  title?: string
  noun: string
  readOnly: boolean
  host: K
  /** Made anew for each insertion, so that it knows the place of the moment. */
  target: (snippet: Snippet) => InsertTarget<K>
  /** Shows a saved piece live, where the editor can. */
  insertLive?: (id: string) => boolean
}

export async function insertForTarget<K extends SnippetKind>({ body }: Snippet, target: InsertTarget<K>): Promise<SnippetInsertResult> {
  const answer = await insertBody(body, target)
  return answer.ok ? { ok: true, notice: answer.lossy.slice(0, 3).join(' ') || null } : answer
}

const ids = new WeakMap<object, string>()

/** Registers the editor while it is open and can be changed. */
export function useEditorSnippets<K extends SnippetKind>(place: EditorPlace<K>): void {
  const own = useId()
  const latest = useRef(place)
  latest.current = place
  const { of, title = '', noun, readOnly, host, insertLive } = place
  const isLive = !!insertLive
  useEffect(() => {
    if (readOnly) return
    const id = `${host}:${own}`
    ids.set(of, id)
    return registerSnippetTarget({
      id,
      label: title.trim() ? `“${title.trim()}”` : `This ${noun}`,
      accepts: SNIPPET_KINDS,
      supports: isLive ? ['duplicate', 'live'] : ['duplicate'],
      host,
      insert(snippet: Snippet, mode: InsertMode) {
        const { target, insertLive: show } = latest.current
        return mode === 'live' ? (show?.(snippet.id) ?? false) : insertForTarget(snippet, target(snippet))
      },
    })
  }, [own, of, title, noun, readOnly, host, isLive])
}

/** The library for that editor. */
export function openSnippetsFor(of: object, onClosed?: () => void): void {
  const targetId = ids.get(of)
  openSnippetLibrary({ ...(targetId && { targetId }), ...(onClosed && { onClosed }) })
}
