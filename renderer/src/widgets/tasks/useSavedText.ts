// Text of a record that is typed here: saved after a pause, when it is left and when its field goes away.
import { useCallback, useEffect, useRef, useState } from 'react'

const PAUSE = 400

export function useSavedText(stored: string, save: (text: string) => unknown) {
  const [text, setText] = useState(stored)
  const state = useRef({ text: stored, written: stored, save, timer: undefined as ReturnType<typeof setTimeout> | undefined })
  state.current.save = save

  const flush = useCallback(async () => {
    const own = state.current
    clearTimeout(own.timer)
    if (own.text === own.written) return
    own.written = own.text
    await own.save(own.text)
  }, [])
  const type = (next: string) => {
    const own = state.current
    own.text = next
    setText(next)
    clearTimeout(own.timer)
    own.timer = setTimeout(flush, PAUSE)
  }
  useEffect(() => {
    const own = state.current
    // What this field wrote itself comes back later, when more may have been typed.
    if (stored === own.written || own.text !== own.written) return
    own.text = own.written = stored
    setText(stored)
  }, [stored])
  useEffect(() => () => void flush(), [flush])
  return { text, type, flush }
}
