// The small bar of what concerns the whole desk.
import { type MouseEvent, type PointerEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { askToSaveTemplate } from '../../../lib/deskTemplates/saveTemplate.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { join } from '../../../lib/kit/join.ts'
import { toStyleLength } from '../../../lib/kit/place.ts'
import { openMenu } from '../../../lib/menu/openMenu.ts'
import { useDeskActions } from '../../../lib/services/deskActions.ts'
import { tierOf, weighWidgets } from '../../../lib/services/deskLoad.ts'
import { useFocusSessionStore } from '../../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { PRESENCE, type PresenceStatus, usePresenceStore } from '../../../lib/stores/presence.ts'
import { useOfWidgets } from '../../../lib/stores/widgets.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { openAddMenu } from '../openMenu.ts'
import styles from './DeskPill.module.css'
import { followPress, isOnBar } from './dragFloating.ts'
import { useToolbarPlace } from './FloatingToolbar.tsx'
import { useStepAside } from './stepAside.ts'
import { TidyControl } from './TidyControl.tsx'
import { useClosing } from './useClosing.ts'

const TOP = 12
const STAYS_MS = 300

/** In the colour of how much lies on the desk. */
function useLoad() {
  const load = useOfWidgets((widgets) => weighWidgets(widgets.flatMap(({ kind, archived }) => (archived ? [] : [kind]))))
  return tierOf(load)
}

export function DeskPill() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  return deskId && <FloatingPill key={deskId} deskId={deskId} />
}

/** The same controls in the strip of a view that has no canvas to float over. */
export function DeskActionBar({ deskId }: { deskId: string }) {
  return (
    <div id="desk-action-bar" className={styles.docked} role="toolbar" aria-label="Actions of this desk">
      <PillControls deskId={deskId} isDocked />
    </div>
  )
}

function FloatingPill({ deskId }: { deskId: string }) {
  const [top, setTop] = useState(TOP)
  const [isHeld, setHeld] = useState(false)
  const pill = useRef<HTMLDivElement>(null)
  const { shift, hasWords, aim } = useWords(isHeld, pill)
  const timer = useClosing(setHeld)
  const { tone, label } = useLoad()
  const toolbar = useToolbarPlace((state) => state.place)
  const [shownTop, setShownTop] = useStepAside(pill, top, isHeld, toolbar)
  const put = (next: number) => {
    setTop(next)
    setShownTop(next)
  }
  const onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0 || !isOnBar(event)) return
    const most = (pill.current?.offsetParent?.clientHeight ?? innerHeight) - 48
    followPress(event.nativeEvent, (_, dy) => put(Math.max(TOP, Math.min(most, shownTop + dy))))
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it is only moved by the pointer; what it holds has keys
    <div
      ref={pill}
      id="floating-pill"
      className={join(styles.pill, styles[tone], label === 'Overloaded' && styles.overloaded, hasWords && styles.wide)}
      style={{ top: shownTop, marginLeft: shift }}
      data-floating-menu
      data-edge-pan-quiet
      data-testid="desk-pill"
      onPointerEnter={(event) => {
        clearTimeout(timer.current)
        if (!isHeld) aim(event)
        setHeld(true)
      }}
      onPointerLeave={() => {
        clearTimeout(timer.current)
        timer.current = setTimeout(() => setHeld(false), STAYS_MS)
      }}
      onPointerDown={onPointerDown}
      onDoubleClick={(event) => isOnBar(event) && put(TOP)}
    >
      <span className={styles.grip} data-tip="Drag up or down to reposition · Double-click to reset">
        <SymbolIcon name="drag_indicator" size={16} />
      </span>
      <PillControls deskId={deskId} />
    </div>
  )
}

/** The words come with the pointer and make the bar wider. What one aims at stays under it; where that leaves no room, no words come. */
function useWords(isHeld: boolean, pill: RefObject<HTMLElement | null>) {
  const [{ shift, fits }, setPlace] = useState(NARROW)
  const aimedAt = useRef<{ button: Element; left: number } | null>(null)
  const aim = ({ clientX, clientY }: PointerEvent) => {
    const button = document.elementFromPoint(clientX, clientY)?.closest('#floating-pill button')
    aimedAt.current = button ? { button, left: button.getBoundingClientRect().left } : null
  }
  useLayoutEffect(() => {
    const [bar, around] = [pill.current, pill.current?.offsetParent].map((element) => element?.getBoundingClientRect())
    if (!isHeld || !bar || !around) return setPlace(NARROW)
    const { button, left } = aimedAt.current ?? {}
    const by = button && left !== undefined ? left - button.getBoundingClientRect().left : 0
    const isInside = bar.left + by >= around.left && bar.right + by <= around.right
    setPlace(isInside ? { shift: toStyleLength(by), fits: true } : { shift: 0, fits: false })
  }, [isHeld, pill])
  return { shift, hasWords: isHeld && fits, aim }
}
const NARROW = { shift: 0, fits: true }

const Word = ({ children }: { children: string }) => <span className={styles.word}>{children}</span>

const STATUS_ICONS: Readonly<Record<PresenceStatus, string>> = {
  online: 'light_mode',
  away: 'schedule',
  focus: 'bolt',
  busy: 'do_not_disturb_on',
  offline: 'dark_mode',
}

function chooseStatus({ currentTarget }: MouseEvent) {
  const { myStatus, setStatus } = usePresenceStore.getState()
  const rows = (Object.keys(PRESENCE) as PresenceStatus[]).map((status) => ({
    label: PRESENCE[status].label,
    icon: STATUS_ICONS[status],
    checked: status === myStatus,
    onClick: () => setStatus(status),
  }))
  openMenu(currentTarget, rows, { label: 'Your status' })
}

const SESSIONS = [5, 15, 25, 50]

function chooseFocus({ currentTarget }: MouseEvent, deskId: string, isActive: boolean) {
  const { start, finish, abandon } = useFocusSessionStore.getState()
  const rows = isActive
    ? [
        { label: 'I am done', icon: 'check_circle', onClick: () => finish('done').catch(tellNotSaved) },
        { label: 'Stop here', icon: 'stop_circle', onClick: () => abandon().catch(tellNotSaved) },
      ]
    : SESSIONS.map((minutes) => ({
        label: `${minutes} minutes`,
        icon: 'timer',
        onClick: () => start(deskId, minutes * 60, `${minutes}min`).catch(tellNotSaved),
      }))
  openMenu(currentTarget, rows, { label: 'Focus session' })
}

/** How much time is left stands in the window's top bar, on every screen. */
function FocusControl({ deskId }: { deskId: string }) {
  const isActive = useFocusSessionStore((state) => state.active?.taskId === deskId)
  return (
    <IconButton
      round
      icon="bolt"
      filled={isActive}
      on={isActive}
      label={isActive ? 'Focus session active' : 'Start a focus session'}
      data-tip={isActive ? 'A focus session is running' : 'Start a focus session on this desk'}
      badge={<Word>{isActive ? 'Focused' : 'Focus'}</Word>}
      onClick={(event) => chooseFocus(event, deskId, isActive)}
    />
  )
}

/** Docked it leaves out what would arrange a canvas that nobody sees. */
function PillControls({ deskId, isDocked }: { deskId: string; isDocked?: boolean }) {
  const status = usePresenceStore((state) => state.myStatus)
  const { chat, meeting, build, resume } = useDeskActions()
  const { label } = PRESENCE[status]
  const control = (action: typeof chat, icon: string, word: string, name: string, tip = name) =>
    action && <IconButton round icon={icon} label={name} data-tip={tip} badge={<Word>{word}</Word>} onClick={() => action.run(deskId)} />
  return (
    <>
      <IconButton
        round
        icon="add"
        label="Add to this desk"
        aria-haspopup="menu"
        data-testid={isDocked ? undefined : 'desk-add'}
        className={styles.add}
        badge={<Word>Add</Word>}
        onClick={({ currentTarget }) => openAddMenu(currentTarget)}
      />
      <IconButton
        round
        icon={STATUS_ICONS[status]}
        label={`Your status — ${label}`}
        data-tip={`Your status — ${label}. Click to change it.`}
        badge={<Word>{label}</Word>}
        onClick={chooseStatus}
      />
      <i className={styles.line} />
      <FocusControl deskId={deskId} />
      {control(chat, 'forum', 'Chat', 'Open chat for this desk')}
      {control(meeting, 'videocam', 'Meeting', 'Start or join a meeting', 'Start or join a meeting in this desk’s room')}
      <i className={styles.line} />
      {!isDocked && <TidyControl badge={<Word>Tidy</Word>} />}
      {control(
        build,
        'auto_awesome',
        'Build',
        'Build this desk with AI',
        'Build this desk with AI — it suggests and configures the work widgets',
      )}
      <IconButton
        round
        icon="bookmark_add"
        label="Save as template"
        data-tip="Save this desk as a template you can start new desks from"
        badge={<Word>Template</Word>}
        onClick={() => askToSaveTemplate({ deskId, context: 'toolbar' })}
      />
      {control(resume, 'description', 'Resume', 'Resume handoff document', 'Resume handoff — the note of where you left off on this desk')}
    </>
  )
}
