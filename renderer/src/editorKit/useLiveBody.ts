// Ties an open editor to a body that others write in too.
import { useEffect, useRef } from 'react'
import type { LiveEditing, LivePlace } from '../lib/documents/liveEditing.ts'

interface LiveSession {
  /** Somebody changed the body, here or elsewhere. */
  take: (body: LiveEditing['body']) => void
  /** Where this person is now, told again whenever `follow` hears of a change. */
  place: () => LivePlace
  follow: (run: () => void) => () => void
  /** Writes what is being typed. */
  settle?: () => void
  /** Shows a place: its sheet, slide or page, and what is there selected. */
  go?: (place: LivePlace) => void
}

const PLACE_PAUSE_MS = 80

export function useLiveBody(live: LiveEditing | undefined, session: LiveSession): void {
  const latest = useRef(session)
  latest.current = session
  const first = useRef(live?.body)
  useEffect(() => {
    if (!live) return
    // Something may have come between the first drawing and now.
    if (live.body !== first.current) latest.current.take(live.body)
    return live.onChange((body) => latest.current.take(body))
  }, [live])
  useEffect(() => live?.beforeOthers?.(() => latest.current.settle?.()), [live])
  useEffect(() => live?.people.onGo((place) => latest.current.go?.(place)), [live])
  useEffect(() => {
    if (!live) return
    let shown = ''
    let timer: ReturnType<typeof setTimeout> | undefined
    const show = () => {
      timer = undefined
      const place = latest.current.place()
      const text = JSON.stringify(place)
      if (text === shown) return
      shown = text
      live.people.show(place)
    }
    const later = () => {
      timer ??= setTimeout(show, PLACE_PAUSE_MS)
    }
    show()
    const stop = latest.current.follow(later)
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [live])
}
