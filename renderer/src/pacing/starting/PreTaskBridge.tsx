// Before a desk that is hard to begin with: three ways to make the start easier. It opens by itself when none is taken.
import { useEffect, useRef, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { assistant } from '../../lib/services/assistant.ts'
import { playConfirmCue, playPowerUp } from '../../lib/sound/sounds.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useBodyDouble } from './bodyDouble.ts'
import styles from './starting.module.css'

const SECONDS = 20
/** Each desk is thought about once in this run of the window, whether it was chosen or not. */
const considered = new Set<string>()

/** Dull and yet important, and not begun: the desk that is put off. */
export const isHardToStart = ({ status, interest, importance }: Pick<Node, 'status' | 'interest' | 'importance'>): boolean =>
  status === 'open' && interest <= 2 && importance >= 4

export default function PreTaskBridge() {
  const desk = useNodeStore(({ activeTaskId, nodes }) => nodes.find(({ id }) => id === activeTaskId))
  const [shown, setShown] = useState<Node | null>(null)
  const id = desk?.id
  const latest = useRef(desk)
  latest.current = desk
  useEffect(() => {
    if (!id || considered.has(id)) return setShown((now) => (now?.id === id ? now : null))
    considered.add(id)
    setShown(latest.current && isHardToStart(latest.current) ? latest.current : null)
  }, [id])
  return shown && <Bridge key={shown.id} desk={shown} onClose={() => setShown(null)} />
}

/** The assistant speaks first about this desk; where it has nothing to say by itself, it is asked. */
async function suggestFirstStep({ id, title }: Node) {
  const { useChatStore } = await import('../../assistant/index.ts')
  dispatchEvent(new Event('zv:open-assistant'))
  const said = () => {
    const { messagesByTask, conversationKey } = useChatStore.getState()
    return messagesByTask[conversationKey()]?.length ?? 0
  }
  const before = said()
  await useChatStore.getState().sendProactiveWelcome(id)
  if (said() === before) assistant()?.begin?.(`What is one small first step for “${title}”?`)
}

function Bridge({ desk, onClose }: { desk: Node; onClose(): void }) {
  const [left, setLeft] = useState(SECONDS)
  const company = useBodyDouble()
  const close = useRef(onClose)
  close.current = onClose
  useEffect(() => {
    const timer = setInterval(() => setLeft((now) => now - 1), 1000)
    return () => clearInterval(timer)
  }, [])
  useEffect(() => {
    if (left <= 0) close.current()
  }, [left])
  async function fiveMinutes() {
    playPowerUp()
    onClose()
    await useFocusSessionStore.getState().start(desk.id, 300, '5min')
    const { nodes, update } = useNodeStore.getState()
    if (nodes.find(({ id }) => id === desk.id)?.status === 'open') await update(desk.id, { status: 'in_progress' })
  }
  const bodyDouble = () => {
    if (!company.enabled) company.toggle()
    playConfirmCue()
    onClose()
  }
  const firstStep = () => {
    playConfirmCue()
    onClose()
    void suggestFirstStep(desk)
  }
  const reasons = [desk.interest <= 2 && `low interest (${desk.interest}/5)`, desk.importance >= 4 && `high stakes (${desk.importance}/5)`]
  return (
    <Dialog
      title="What would make this 10% easier right now?"
      width={440}
      waits
      testId="pre-task-bridge"
      onClose={onClose}
      corner={<IconButton icon="close" label="Close (Esc)" onClick={onClose} />}
      actions={
        <>
          <small className={styles.left}>auto-opens in {Math.max(0, left)}s</small>
          <Button onClick={onClose}>Just open it</Button>
        </>
      }
    >
      <p>{[desk.title, ...reasons].filter(Boolean).join(' · ')}</p>
      <div className={styles.choices}>
        <button type="button" onClick={() => void fiveMinutes()}>
          <SymbolIcon name="timer" size={20} />
          <span>
            <strong>Just 5 minutes</strong>
            Hard ceiling. No commitment past 5. The only initiation technique that consistently works.
          </span>
        </button>
        <button type="button" onClick={bodyDouble}>
          <SymbolIcon name="group" size={20} />
          <span>
            <strong>Body double me {company.enabled && <small>already on</small>}</strong>
            Quiet AI presence sitting beside you. Drops a short observation every ~10 min.
          </span>
        </button>
        {assistant() && (
          <button type="button" onClick={firstStep}>
            <SymbolIcon name="auto_awesome" size={20} />
            <span>
              <strong>Have AI suggest the first step</strong>
              One concrete first action, drafted in the assistant panel. No more wondering where to begin.
            </span>
          </button>
        )}
      </div>
    </Dialog>
  )
}
