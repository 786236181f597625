// The library for an editor that takes saved pieces of one kind by itself.
import { useEffect, useRef } from 'react'
import type { Snippet, SnippetKind } from '../../../../shared/records/snippet.ts'
import { openSnippetLibrary } from '../../snippets/index.ts'

export interface SnippetPickerProps {
  kind: SnippetKind
  onPick: (snippet: Snippet) => void
  onClose: () => void
  /** The library finds its own words for each piece. */
  wordsOf?: (snippet: Snippet) => string
  testid?: string
}

export function SnippetPicker({ kind, onPick, onClose }: SnippetPickerProps) {
  const latest = useRef({ onPick, onClose })
  latest.current = { onPick, onClose }
  useEffect(() => {
    openSnippetLibrary({ kinds: [kind], onPick: (snippet) => latest.current.onPick(snippet), onClosed: () => latest.current.onClose() })
  }, [kind])
  return null
}
