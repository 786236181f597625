// Says once when the sessions on a desk have taken longer than was thought, and leaves every way open.
import { useEffect, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import { api } from '../../lib/api/index.ts'
import { askToSaveTemplate } from '../../lib/deskTemplates/saveTemplate.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNoOtherModalOpen } from '../../lib/prompt/useNoOtherModalOpen.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

const OWNER = 'times-up'
const SNOOZE_SEC = 300
const MOST_SESSIONS = 1000
const EXTENSIONS = [
  { minutes: 5, label: '+5 min' },
  { minutes: 15, label: '+15 min' },
  { minutes: 30, label: '+30 min' },
] as const

export default function TimesUp() {
  const active = useFocusSessionStore((state) => state.active)
  const desk = useNodeStore(({ nodes }) => nodes.find(({ id }) => id === active?.taskId))
  return active && desk?.estimateMinutes ? <Watch key={active.id} desk={desk} estimate={desk.estimateMinutes} /> : null
}

const tellNotSaved = () => showNotice({ text: 'That could not be saved. Please try again.', icon: 'error' }, 8000)

function Watch({ desk, estimate }: { desk: Node; estimate: number }) {
  const free = useNoOtherModalOpen(OWNER)
  const activeSeconds = useFocusSessionStore((state) => state.activeSeconds)
  const isOver = useFocusSessionStore((state) => state.remainingSec === 0)
  const isRenewed = useFocusSessionStore((state) => state.renewedCount > 0)
  const [before, setBefore] = useState<number | null>(null)
  // Whoever has just gone on knows that more time is needed: they are asked at the end. Most sessions last five minutes only.
  const [quietUntil, setQuietUntil] = useState(isRenewed ? SNOOZE_SEC : 0)
  const [wasAsked, setWasAsked] = useState(false)
  useEffect(() => {
    api.focus.recent(MOST_SESSIONS, desk.id).then(
      (sessions) => setBefore(sessions.reduce((sum, { actualSeconds }) => sum + (actualSeconds ?? 0), 0)),
      () => {},
    )
  }, [desk.id])
  const total = estimate + (desk.extensionsMinutes ?? 0)
  const isQuiet = isOver ? wasAsked : activeSeconds < quietUntil
  if (before === null || !free || isQuiet || before + activeSeconds < total * 60) return null

  const snooze = () => {
    setWasAsked(true)
    setQuietUntil(activeSeconds + SNOOZE_SEC)
  }
  async function extend(minutes: number) {
    snooze()
    await useNodeStore.getState().update(desk.id, { extensionsMinutes: (desk.extensionsMinutes ?? 0) + minutes })
  }
  async function markDone() {
    snooze()
    await useNodeStore.getState().update(desk.id, { status: 'done' })
    await useFocusSessionStore.getState().finish('done')
    const hasWidgets = useWidgetStore.getState().widgets.some(({ taskId, archived }) => taskId === desk.id && !archived)
    if (hasWidgets) askToSaveTemplate({ deskId: desk.id, context: 'task-done' })
  }
  return (
    <TimesUpDialog
      task={desk}
      elapsedMinutes={(before + activeSeconds) / 60}
      estimateMinutes={total}
      onExtend={(minutes) => void extend(minutes).catch(tellNotSaved)}
      onMarkDone={() => void markDone().catch(tellNotSaved)}
      onSnooze={snooze}
    />
  )
}

interface Props {
  task: Pick<Node, 'title'>
  elapsedMinutes: number
  /** With all extensions so far. */
  estimateMinutes: number
  onExtend(minutes: number): void
  onMarkDone(): void
  onSnooze(): void
}
export function TimesUpDialog({ task, elapsedMinutes, estimateMinutes, onExtend, onMarkDone, onSnooze }: Props) {
  return (
    <Dialog
      title="Time's up on this task"
      width={520}
      waits
      testId="times-up"
      onClose={onSnooze}
      actions={
        <>
          <Button tone="plain" onClick={onSnooze}>
            Snooze 5 min
          </Button>
          <Button onClick={onMarkDone}>Mark done</Button>
          {EXTENSIONS.map(({ minutes, label }) => (
            <Button key={minutes} onClick={() => onExtend(minutes)}>
              {label}
            </Button>
          ))}
        </>
      }
    >
      <p data-interruption-owner={OWNER}>
        {task.title || 'This task'} has been running for {Math.floor(elapsedMinutes)} min against an estimate of {estimateMinutes} min.
      </p>
      <p>
        Need more time, or call it done? You can always extend — but each extension is logged so you can see your real time vs. estimates.
      </p>
    </Dialog>
  )
}
