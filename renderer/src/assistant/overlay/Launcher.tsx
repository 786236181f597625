// The round button that opens the assistant from every screen.
import { useEffect, useRef, useState } from 'react'
import { BrandLogo } from '../../lib/brand/BrandLogo.tsx'
import { useCornerControl } from '../../lib/view/cornerControls.ts'
import { useChatStore } from '../store/chatStore.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import styles from './overlay.module.css'

export default function Launcher() {
  const button = useRef<HTMLButtonElement>(null)
  useCornerControl(button, 'assistant')
  const sending = useChatStore((state) => state.sendingByThread[state.conversationKey()] === true)
  const [moments, setMoments] = useState(0)
  useEffect(() => {
    if (sending) return
    const again = () => setMoments((count) => count + 1)
    addEventListener('zv:ombrix-moment', again)
    return () => removeEventListener('zv:ombrix-moment', again)
  }, [sending])
  return (
    <button
      ref={button}
      type="button"
      className={styles.launcher}
      aria-label="Open Ombrix"
      data-tip="Open Ombrix"
      data-testid="assistant-launcher"
      onClick={() => useAssistantPanelStore.getState().openPanel()}
    >
      <BrandLogo key={`${moments} ${sending}`} height={24} color="white" motion={sending ? 'off' : 'once+hover'} title={null} />
      {sending && <span className={styles.working} role="status" aria-label="working" />}
    </button>
  )
}
