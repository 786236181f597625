/*
 * Writes a text to the clipboard and swaps its icon and label for 1.5 seconds once the write has
 * succeeded; a refused write changes nothing.
 */
import { useEffect, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'

const COPIED_MS = 1500

export function CopyButton({ text, disabled }: { text: string; disabled?: boolean }) {
  const [copied, setCopied] = useState(false)
  // Copying again meanwhile leaves the state true, so the timer is not restarted.
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])
  const copy = () => {
    if (!text) return
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => {},
    )
  }
  return (
    <Button small tone="plain" icon={copied ? 'check' : 'content_copy'} disabled={disabled} onClick={copy}>
      {copied ? 'Copied' : 'Copy'}
    </Button>
  )
}
