// The name of the open desk in the top bar, and behind it: where the desk belongs, who is here, and what can be done with it.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { MENU } from '../../../../../shared/commands.ts'
import type { Node } from '../../../../../shared/records/node.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { MenuRow } from '../../../lib/kit/Menu.tsx'
import { moveFocus } from '../../../lib/kit/moveFocus.ts'
import { Popover } from '../../../lib/kit/Popover.tsx'
import { NameField } from '../../../lib/NameField.tsx'
import { openNodeDetails } from '../../../lib/services/nodeDetails.ts'
import { openShareDialog } from '../../../lib/services/shareDialog.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useRelatedDesksStore } from '../../../lib/stores/relatedDesks.ts'
import { useViewStore } from '../../../lib/view/viewStore.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { isArrangingBlocked } from '../../menus/arrangeGate.ts'
import { usePeopleHere, WhoIsHereSection } from './DeskPresenceBar.tsx'
import styles from './deskMenu.module.css'
import { personColor } from './presence.ts'
import { assignToRoom, createRoomAndAssign } from './roomActions.ts'

const iconOf = ({ kind }: Node) => (kind === 'folder' ? 'meeting_room' : 'desk')
const nameOf = ({ title }: Node) => title || 'Untitled'

/** From the top of the tree down to the node itself; what stands between as a task is no place. */
export function trailOf(node: Node, nodes: readonly Node[]): Node[] {
  const byId = new Map(nodes.map((one) => [one.id, one]))
  const trail: Node[] = []
  let at: Node | undefined = byId.get(node.id) ?? node
  for (let step = 0; at && step < 50; step++) {
    if (at.kind !== 'work_item') trail.unshift(at)
    at = at.parentId ? byId.get(at.parentId) : undefined
  }
  return trail
}

export function DeskContextMenu({ task }: { task: Node }) {
  const [open, setOpen] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  const others = usePeopleHere(task.id).filter(({ you }) => !you)
  // Another part of the window asks to share the desk that is open.
  useEffect(() => {
    const onShare = (event: Event) => {
      event.preventDefault()
      setOpen(false)
      share(task)
    }
    addEventListener('zv:open-share', onShare)
    return () => removeEventListener('zv:open-share', onShare)
  }, [task])
  const title = nameOf(task)
  return (
    <div className={styles.place} data-testid="desk-context">
      <h1>
        <button
          ref={trigger}
          type="button"
          className={styles.trigger}
          aria-haspopup="dialog"
          aria-expanded={open}
          data-tip={`${title} — where you are, who is here, and what you can do`}
          data-testid="desk-context-trigger"
          onClick={() => setOpen(!open)}
        >
          <SymbolIcon name={iconOf(task)} size={18} />
          <span>{title}</span>
          {others.length > 0 && (
            <span
              className={styles.dots}
              role="img"
              aria-label={`${others.length} other ${others.length === 1 ? 'person' : 'people'} on this desk`}
              data-testid="desk-context-presence-dots"
            >
              {others.slice(0, 3).map(({ accountId, status }) => (
                <i key={accountId} style={{ background: personColor(status) }} />
              ))}
              {others.length > 3 && `+${others.length - 3}`}
            </span>
          )}
          <SymbolIcon name={open ? 'expand_less' : 'expand_more'} size={16} />
        </button>
      </h1>
      {open && (
        <Popover anchor={trigger} label={title} className={styles.menu} onClose={() => setOpen(false)}>
          <MenuOf task={task} close={() => setOpen(false)} />
        </Popover>
      )}
    </div>
  )
}

const share = (node: Node) => openShareDialog({ kind: node.kind === 'folder' ? 'folder' : 'task', id: node.id, title: nameOf(node) })

function MenuOf({ task, close }: { task: Node; close: () => void }) {
  const nodes = useNodeStore((state) => state.nodes)
  const { goHome, goRoom, goTask } = useViewStore.getState()
  const [isRenaming, setRenaming] = useState(false)
  const [isMoving, setMoving] = useState(false)
  const run = (work: () => unknown) => () => {
    close()
    Promise.resolve(work()).catch(tellNotSaved)
  }
  /** On a desk where one may only look, the words would go again a moment later. */
  const edit = (begin: () => void) => () => (isArrangingBlocked('move') ? close() : begin())
  const above = trailOf(task, nodes).slice(0, -1)
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (!(event.target instanceof HTMLInputElement)) moveFocus(event, 'button')
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys step through the buttons inside
    <div onKeyDown={onKeyDown} data-testid="desk-context-menu">
      <p className={styles.caption}>Where you are</p>
      <div data-testid="desk-context-trail">
        <Line icon="home" label="Workspace home" testid="desk-context-home" onClick={run(goHome)} />
        {above.map((node) => (
          <Line
            key={node.id}
            icon={iconOf(node)}
            label={nameOf(node)}
            end={node.kind === 'folder' ? 'room' : 'desk'}
            testid={`desk-context-node-${node.id}`}
            onClick={run(() => (node.kind === 'folder' ? goRoom(node.id) : goTask(node.id)))}
          />
        ))}
        <Line icon={iconOf(task)} label={nameOf(task)} end="you are here" current testid="desk-context-current" onClick={close} />
      </div>
      <WhoIsHereSection deskId={task.id} />
      <p className={styles.caption}>This desk</p>
      {isRenaming ? (
        <RenameField task={task} onDone={() => setRenaming(false)} />
      ) : (
        <Line icon="edit" label={MENU.rename.label} testid="desk-context-rename" onClick={edit(() => setRenaming(true))} />
      )}
      <Line icon="tune" label="Details…" testid="desk-context-details" onClick={edit(run(() => openNodeDetails({ node: task })))} />
      {task.kind !== 'folder' && (
        <Line
          icon="hub"
          label="Related desks…"
          testid="desk-context-related"
          onClick={run(() => useRelatedDesksStore.getState().show(task.id))}
        />
      )}
      <Line icon="ios_share" label={MENU.share.label} testid="desk-context-share" onClick={run(() => share(task))} />
      {task.kind !== 'folder' &&
        (isMoving ? (
          <Rooms task={task} nodes={nodes} run={run} />
        ) : (
          <Line icon="drive_file_move" label="Move to a room…" testid="desk-context-move" onClick={() => setMoving(true)} />
        ))}
    </div>
  )
}

interface LineProps {
  icon: string
  label: string
  end?: string
  current?: boolean
  testid?: string
  onClick: () => void
}
/** A row as in menus, but reached by Tab: this is a panel with a field in it. */
const Line = ({ icon, label, end, current, testid, onClick }: LineProps) => (
  <MenuRow
    role="button"
    tabIndex={0}
    icon={current ? 'check' : icon}
    label={label}
    end={end}
    aria-current={current ? 'page' : undefined}
    data-testid={testid}
    onClick={onClick}
  />
)

function Rooms({ task, nodes, run }: { task: Node; nodes: readonly Node[]; run: (work: () => unknown) => () => void }) {
  const rooms = nodes.filter(({ kind, parentId, archived }) => kind === 'folder' && !parentId && !archived)
  return (
    <>
      <p className={styles.caption}>Move to a room</p>
      {rooms.map((room) => (
        <Line
          key={room.id}
          icon="meeting_room"
          label={room.title || 'Untitled room'}
          current={room.id === task.parentId}
          onClick={run(() => room.id !== task.parentId && assignToRoom(task.id, room.id))}
        />
      ))}
      {!rooms.length && <p className={styles.alone}>No rooms yet — the first one can be made from this desk.</p>}
      <Line icon="add" label="New room from this desk" testid="desk-context-new-room" onClick={run(() => createRoomAndAssign(task.id))} />
    </>
  )
}

function RenameField({ task, onDone }: { task: Node; onDone: () => void }) {
  const rename = (title: string) => title !== '' && useNodeStore.getState().update(task.id, { title }).catch(tellNotSaved)
  return (
    <NameField
      start={task.title}
      className="zv-field"
      aria-label="Name of the desk"
      data-testid="desk-context-rename-input"
      onSave={rename}
      onDone={onDone}
    />
  )
}
