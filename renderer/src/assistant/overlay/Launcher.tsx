// The round button that opens the assistant from every screen. Held down, it listens.
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { BrandLogo } from '../../lib/brand/BrandLogo.tsx'
import { useCornerControl } from '../../lib/view/cornerControls.ts'
import { useChatStore } from '../store/chatStore.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import { isCapturing, releaseVoiceCapture, startVoiceCapture, toggleVoiceCapture } from '../voice/capture.ts'
import { useVoiceInputStore } from '../voice/voiceStore.ts'
import styles from './overlay.module.css'

const HOLD_MS = 250

/** A press that was more than a click: the click after it is not one. */
function useHoldToTalk() {
  const hold = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isHeld = useRef(false)
  const ignoredUntil = useRef(0)
  const ignoreClick = () => {
    ignoredUntil.current = performance.now() + HOLD_MS
  }
  useEffect(() => () => clearTimeout(hold.current), [])
  const onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0) return
    if (isCapturing()) {
      ignoreClick()
      void toggleVoiceCapture()
      return
    }
    clearTimeout(hold.current)
    hold.current = setTimeout(() => {
      isHeld.current = true
      void startVoiceCapture()
    }, HOLD_MS)
  }
  const onPointerEnd = () => {
    clearTimeout(hold.current)
    if (!isHeld.current) return
    isHeld.current = false
    ignoreClick()
    void releaseVoiceCapture()
  }
  return { onPointerDown, onPointerUp: onPointerEnd, onPointerLeave: onPointerEnd, isClick: () => performance.now() > ignoredUntil.current }
}

export default function Launcher() {
  const button = useRef<HTMLButtonElement>(null)
  useCornerControl(button, 'assistant')
  const sending = useChatStore((state) => state.sendingByThread[state.conversationKey()] === true)
  const phase = useVoiceInputStore((state) => state.phase)
  const isBusy = sending || phase !== 'idle'
  const [moments, setMoments] = useState(0)
  const { isClick, ...press } = useHoldToTalk()
  useEffect(() => {
    if (isBusy) return
    const again = () => setMoments((count) => count + 1)
    addEventListener('zv:ombrix-moment', again)
    return () => removeEventListener('zv:ombrix-moment', again)
  }, [isBusy])
  return (
    <button
      ref={button}
      type="button"
      className={styles.launcher}
      aria-label="Open Ombrix (hold to talk)"
      data-tip="Ombrix — click to open, hold to talk"
      data-testid="assistant-launcher"
      data-voice-fab
      data-card-obstacle
      // The field that is written in keeps the caret: what is said goes there.
      onMouseDown={(event) => event.preventDefault()}
      {...press}
      onClick={() => isClick() && useAssistantPanelStore.getState().openPanel()}
    >
      <BrandLogo key={`${moments} ${isBusy}`} height={24} color="var(--text-on-fill)" motion={isBusy ? 'off' : 'once+hover'} title={null} />
      {phase === 'listening' && <span className={styles.ring} />}
      {sending && <span className={styles.working} role="status" aria-label="working" />}
    </button>
  )
}
