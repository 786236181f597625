// Asks the service when a panel opens, and again on demand. What comes after the panel has closed is dropped.
import { useCallback, useEffect, useRef, useState } from 'react'
import type { ChatCalls } from '../../../../shared/service/messages.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { chatResult } from '../store/requests.ts'

export type Loaded<Result> = { state: 'loading' } | { state: 'failed' } | { state: 'ready'; result: Result }

export function useChatResult<Name extends keyof ChatCalls>(name: Name, given: ChatCalls[Name][0]) {
  const [loaded, setLoaded] = useState<Loaded<ChatCalls[Name][1]>>({ state: 'loading' })
  const isHere = useRef(false)
  const asked = useRef(given)
  asked.current = given
  const key = JSON.stringify(given)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same question in other words asks nothing
  const load = useCallback(async () => {
    const { token } = useMessagingStore.getState()
    if (!token) return
    const result = await chatResult(token, name, asked.current)
    if (isHere.current) setLoaded(result === null ? { state: 'failed' } : { state: 'ready', result })
  }, [name, key])
  useEffect(() => {
    isHere.current = true
    void load()
    return () => {
      isHere.current = false
    }
  }, [load])
  const change = (update: (result: ChatCalls[Name][1]) => ChatCalls[Name][1]) =>
    setLoaded((before) => (before.state === 'ready' ? { state: 'ready', result: update(before.result) } : before))
  return { loaded, load, change, set: (result: ChatCalls[Name][1]) => setLoaded({ state: 'ready', result }) }
}
