// Text of a record that is typed here: saved after a pause, when it is left and when its field goes away.
import { useCallback, useEffect, useRef, useState } from 'react'
import { useSavePause } from '../../lib/savePause.ts'

const PAUSE = 400

export function useSavedText(stored: string, save: (text: string) => unknown) {
  const [text, setText] = useState(stored)
  const state = useRef({ text: stored, written: stored, save })
  state.current.save = save

  const pause = useSavePause(() => flush(), PAUSE)
  const flush = useCallback(async () => {
    const own = state.current
    pause.clear()
    if (own.text === own.written) return
    own.written = own.text
    await own.save(own.text)
  }, [pause])
  const type = (next: string) => {
    const own = state.current
    own.text = next
    setText(next)
    pause.touch()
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
