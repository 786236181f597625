// An answer while it is being written: shown at a steady pace, however unevenly it arrives.
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import type { Finding } from './grounding.ts'
import { Prose, type ProseStyle } from './markdown/Prose.tsx'
import { trimUnfinishedMarkdown } from './trimMarkdown.ts'

/** Characters a second. */
const PACE = 600
const REFRESH = 50
/** A finished answer is whole after this time at the latest. */
const CATCH_UP = 1000

const isPaced = () => typeof requestAnimationFrame === 'function' && !matchMedia('(prefers-reduced-motion: reduce)').matches

export function useStreamingReveal(text: string, active: boolean, holdUntil = 0): { visible: string; drained: boolean } {
  const [paced] = useState(isPaced)
  const [visible, setVisible] = useState('')
  const given = useRef({ text, active })
  given.current = { text, active }
  const shown = useRef(0)

  useEffect(() => {
    if (!paced) return
    // Both clocks run at the same speed, but from different beginnings.
    const begin = performance.now() + Math.max(0, holdUntil - Date.now())
    let before = 0
    let drawn = 0
    let endedAt = 0
    let frame = 0
    const step = (now: number) => {
      frame = requestAnimationFrame(step)
      const { text: whole, active: isActive } = given.current
      if (now < begin || !whole) return
      const elapsed = before ? now - before : 16
      before = now
      if (!isActive) endedAt ||= now
      const left = whole.length - shown.current
      if (left > 0) {
        const timeLeft = Math.max(REFRESH, CATCH_UP - (now - endedAt) - REFRESH)
        const pace = isActive ? PACE : Math.max(PACE, (left / timeLeft) * 1000)
        shown.current = Math.min(whole.length, shown.current + Math.max(1, (elapsed / 1000) * pace))
      }
      if (shown.current >= whole.length && !isActive) {
        setVisible(whole)
        cancelAnimationFrame(frame)
      } else if (now - drawn >= REFRESH) {
        drawn = now
        setVisible(trimUnfinishedMarkdown(whole.slice(0, shown.current)))
      }
    }
    frame = requestAnimationFrame(step)
    return () => cancelAnimationFrame(frame)
  }, [paced, holdUntil])

  if (!paced) return { visible: text, drained: !active }
  return { visible, drained: !active && visible === text }
}

export interface StreamingProseProps {
  markdown: string
  active: boolean
  /** Milliseconds since the epoch. */
  holdUntil?: number
  cite?: (n: string) => ReactNode
  /** Details to check, once they are known. */
  findings?: readonly Finding[]
  onDrained?: () => void
}

export function StreamingProse({ markdown, active, holdUntil, cite, findings, onDrained }: StreamingProseProps) {
  const { visible, drained } = useStreamingReveal(markdown, active, holdUntil)
  const settled = useMemo<ProseStyle>(() => ({ cite, findings }), [cite, findings])
  const arriving = useMemo<ProseStyle>(() => ({ cite, wave: true }), [cite])
  const tell = useRef(onDrained)
  tell.current = onDrained
  useEffect(() => {
    if (drained) tell.current?.()
  }, [drained])
  return (
    <div data-drained={drained}>
      <Prose markdown={visible} style={drained ? settled : arriving} settled={settled} />
    </div>
  )
}
