// The bar follows what is selected: a new picture or table shows what can be done with it, and words how they look.
import { useEffect, useRef } from 'react'
import { useElements } from './tools.tsx'

interface ElementTab {
  tab: string
  setTab: (tab: string) => void
  /** Whoever arranges one thing after another stays there. */
  staysOn: readonly string[]
  /** Words that are selected in a way of the editor's own. */
  hasWords?: boolean
}

export function useElementTab({ tab, setTab, staysOn, hasWords = false }: ElementTab): void {
  const type = useElements(({ single }) => single?.type)
  const isWriting = useElements(({ words }) => words.current !== null)
  const stays = useRef(false)
  stays.current = staysOn.includes(tab)
  useEffect(() => {
    if (stays.current) return
    if (hasWords || type === 'text') setTab('home')
    else if (type && type !== 'widget') setTab(type)
  }, [type, hasWords, setTab])
  useEffect(() => {
    if (isWriting && !stays.current) setTab('home')
  }, [isWriting, setTab])
}
