// Once a launch: planned time that slipped past. It is checked off, moved, or left for another day.
import { useEffect, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import { api } from '../../lib/api/index.ts'
import { formatDayOfWeek, formatShortWeekday, formatTime } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNoOtherModalOpen } from '../../lib/prompt/useNoOtherModalOpen.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './missed.module.css'
import { finishMissedBlock, rescheduleAllMissedBlocks, rescheduleMissedBlock } from './reschedule.ts'

const OWNER = 'missed-triage'
const LINE_STAYS_MS = 12_000
let wasAsked = false

const midnight = (daysFromNow = 0) => {
  const now = new Date()
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + daysFromNow).getTime()
}

export default function MissedItemsTriage() {
  const free = useNoOtherModalOpen(OWNER, 750)
  const [blocks, setBlocks] = useState<readonly TimeBlock[]>([])
  useEffect(() => {
    if (!free || wasAsked) return
    wasAsked = true
    api.notifications.takeMissed().then(setBlocks, () => {})
  }, [free])
  const drop = (id: string) => setBlocks((now) => now.filter((block) => block.id !== id))
  const [isFolded, setFolded] = useState(false)
  const fold = () => {
    setFolded(true)
    const look = { label: 'Look', run: () => setFolded(false) }
    showNotice({ text: slippedPast(blocks), icon: 'event', action: look }, LINE_STAYS_MS)
  }
  const isShown = blocks.length > 0 && !isFolded
  useWorkBeside(isShown, fold)
  return isShown && <Triage blocks={blocks} onGone={drop} onClose={() => setBlocks([])} />
}

const slippedPast = ({ length }: readonly TimeBlock[]) => `${counted(length, 'block')} slipped past`

/** Another screen is opened, or something is written outside of dialogs. */
function useWorkBeside(isWatched: boolean, run: () => void) {
  const latest = useRef(run)
  latest.current = run
  useEffect(() => {
    if (!isWatched) return
    const onKey = ({ key, target }: KeyboardEvent) => {
      const isOwn = target instanceof Element && target.closest('[role="dialog"], [role="menu"]')
      if (key.length === 1 && !isOwn) latest.current()
    }
    addEventListener('keydown', onKey, true)
    const leave = useViewStore.subscribe(({ view }, before) => view !== before.view && latest.current())
    return () => {
      removeEventListener('keydown', onKey, true)
      leave()
    }
  }, [isWatched])
}

interface Props {
  blocks: readonly TimeBlock[]
  onGone(id: string): void
  onClose(): void
}
function Triage({ blocks, onGone, onClose }: Props) {
  const items = useWorkItemStore((state) => state.items)
  const nodes = useNodeStore((state) => state.nodes)
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const [busy, setBusy] = useState(false)
  const titleOf = ({ title, taskId }: TimeBlock) =>
    title || nodes.find(({ id }) => id === taskId)?.title || items.find(({ id }) => id === taskId)?.title || 'Focus time'

  async function run(work: () => Promise<unknown>) {
    setBusy(true)
    try {
      await work()
    } catch (error) {
      showNotice({ text: `That did not work: ${error instanceof Error ? error.message : error}`, icon: 'error' }, 8000)
    } finally {
      setBusy(false)
    }
  }
  async function finish(block: TimeBlock) {
    const item = items.find((one) => one.id === block.taskId && isLiveWorkItem(one))
    if (await finishMissedBlock(block, titleOf(block), item)) onGone(block.id)
  }
  const moveTo = (block: TimeBlock, day: number) =>
    run(async () => {
      await rescheduleMissedBlock(block, day)
      onGone(block.id)
    })
  const weekday = (ahead: number) => ['Today', 'Tomorrow'][ahead] ?? formatShortWeekday(midnight(ahead))
  const picked = blocks.filter(({ id }) => chosen.has(id))
  const toggle = (id: string, on: boolean) => setChosen((now) => new Set(on ? [...now, id] : [...now].filter((one) => one !== id)))
  return (
    <Dialog
      title={slippedPast(blocks)}
      label="Missed calendar items"
      width={560}
      waits
      testId="missed-triage"
      onClose={onClose}
      corner={<IconButton icon="close" label="Later — nothing changes" onClick={onClose} />}
      actions={
        <>
          {picked.length > 0 && (
            <Button
              disabled={busy}
              onClick={() =>
                void run(async () => {
                  for (const block of picked) await finish(block)
                })
              }
            >
              Complete {picked.length} selected
            </Button>
          )}
          <Button disabled={busy} onClick={onClose}>
            Later
          </Button>
          <Button
            tone="primary"
            disabled={busy}
            onClick={() =>
              void run(async () => {
                await rescheduleAllMissedBlocks(blocks)
                onClose()
              })
            }
          >
            Add all back to the calendar
          </Button>
        </>
      }
    >
      <div data-interruption-owner={OWNER}>
        <p>
          Never marked done, never rescheduled. Check off what happened, move what still matters — or Later, and this returns next launch.
        </p>
        <ul className={styles.list}>
          {blocks.map((block) => {
            return (
              <li key={block.id}>
                <Check aria-label="Select for bulk actions" checked={chosen.has(block.id)} onChange={(on) => toggle(block.id, on)} />
                <span>
                  <strong>{titleOf(block)}</strong>
                  <small>
                    {formatDayOfWeek(block.startMs)}, {formatTime(block.startMs)} · {block.durationMin}m
                  </small>
                </span>
                <Button small disabled={busy} title="It happened — mark it done" onClick={() => void run(() => finish(block))}>
                  Done
                </Button>
                <Button small disabled={busy} title="Move it to today's first opening" onClick={() => void moveTo(block, midnight())}>
                  Today
                </Button>
                <IconButton
                  small
                  icon="calendar_month"
                  label="Pick a day this week"
                  disabled={busy}
                  onClick={({ currentTarget }) =>
                    openMenu(
                      currentTarget,
                      Array.from({ length: 7 }, (_, ahead) => ({
                        label: weekday(ahead),
                        onClick: () => void moveTo(block, midnight(ahead)),
                      })),
                      { label: 'Day' },
                    )
                  }
                />
              </li>
            )
          })}
        </ul>
        <small className={styles.note}>The original slots keep their honest record — a move books fresh time.</small>
      </div>
    </Dialog>
  )
}
