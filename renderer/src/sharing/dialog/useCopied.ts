// Copies an address and remembers for a moment which one it was.
import { useEffect, useRef, useState } from 'react'
import { showCopyManually } from '../../lib/services/copyManually.ts'

const COPIED_MS = 1800

export function useCopied(): [copied: string | null, copy: (id: string, text: string) => Promise<void>] {
  const [copied, setCopied] = useState<string | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const copy = async (id: string, text: string) => {
    try {
      await navigator.clipboard.writeText(text)
    } catch {
      showCopyManually('Copy this link manually', text)
      return
    }
    clearTimeout(timer.current)
    setCopied(id)
    timer.current = setTimeout(() => setCopied(null), COPIED_MS)
  }
  return [copied, copy]
}
