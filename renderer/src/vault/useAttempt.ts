// One thing at a time that may fail with a sentence.
import { useRef, useState } from 'react'

const FAULT = 'That did not work. Your vault is unchanged; try again.'

export function useAttempt() {
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  /** `work` answers what went wrong, if anything did. What is asked meanwhile is ignored. */
  async function attempt(work: () => Promise<string | undefined>): Promise<void> {
    if (running.current) return
    running.current = true
    setBusy(true)
    setError('')
    setError((await work().catch(() => FAULT)) ?? '')
    running.current = false
    setBusy(false)
  }
  return { busy, error, attempt }
}
