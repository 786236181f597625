// Copies a text and says so on the button itself.
import { useEffect, useState } from 'react'
import { Button, type ButtonTone } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { showCopyManually } from '../../lib/services/copyManually.ts'

const SAID_MS = 2000

interface CopyProps {
  text: string
  /** The heading under which it can be copied by hand when the clipboard refuses. */
  what: string
  tone?: ButtonTone
  small?: boolean
}

export function CopyButton({ text, what, tone, small }: CopyProps) {
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), SAID_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => showCopyManually(what, text),
    )
  const icon = isCopied ? 'check' : 'content_copy'
  if (small) return <IconButton small icon={icon} label={isCopied ? 'Copied' : 'Copy'} onClick={() => void copy()} />
  return (
    <Button tone={tone} icon={icon} onClick={() => void copy()}>
      {isCopied ? 'Copied' : 'Copy'}
    </Button>
  )
}
