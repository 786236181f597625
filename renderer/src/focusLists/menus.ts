// The menus of a room or desk, and of one item of Focus.
import { isPersonalOrg } from '../../../shared/organisation.ts'
import type { Node } from '../../../shared/records/node.ts'
import { type ContextMenuItem, composeMenuGroups, type MenuAction } from '../lib/menu/items.ts'
import { openNodeDetails } from '../lib/services/nodeDetails.ts'
import { objectChat } from '../lib/services/objectChat.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { openDesk, stageForAssistant } from './itemPrompts.ts'
import { archiveNodes, isShared, leaveSharedDesk, renameNode, togglePlan } from './nodeActions.ts'
import { shareNodeWithTeam } from './shareFlow.ts'

type Rows = (MenuAction | false)[]
const present = (rows: Rows): MenuAction[] => rows.filter((row) => row !== false)

export function buildNodeMenuItems(node: Node, { onShare }: { onShare: () => void }): ContextMenuItem[] {
  const isRoom = node.kind === 'folder'
  const kind = isRoom ? 'room' : 'desk'
  const shared = isShared(node)
  const row = (key: string, label: string, icon: string, onClick: () => unknown, more: Partial<MenuAction> = {}): MenuAction =>
    ({ label, icon, testid: `node-menu-${key}`, onClick, ...more }) as MenuAction
  const { orgs, activeOrgId } = useOrgStore.getState()
  const teams = orgs.filter((org) => !org.personal)
  const shareWithTeam = () =>
    shareNodeWithTeam({
      name: node.title || `Untitled ${kind}`,
      kindLabel: kind,
      sharedOrgs: teams,
      move: (orgId, groupId) => useNodeStore.getState().moveToOrg(node.id, orgId, groupId),
    })
  const focus = {
    captureText: node.title,
    source: { sourceType: 'desk', sourceRef: node.id, intentClass: 'to_do', deskId: isRoom ? null : node.id, sourceUrl: null },
  }
  const trashHint = node.sharedFromHandle
    ? `Shared by @${node.sharedFromHandle}: leave or archive instead`
    : 'Shared: unshare it before deleting'

  return composeMenuGroups({
    object: present([
      row('open', 'Open', 'open_in_new', () => (isRoom ? useViewStore.getState().goRoom(node.id) : openDesk(node.id))),
      row('focus', 'Add to Focus…', 'add_task', () => dispatchEvent(new CustomEvent('zv:command-new-work-item', { detail: focus }))),
      row('rename', 'Rename', 'edit', () => renameNode(node)),
      row('details', 'Details…', 'tune', () => openNodeDetails({ node })),
      node.archived && row('unarchive', shared ? 'Unarchive for me' : 'Unarchive', 'unarchive', () => archiveNodes([node], false)),
      row('share', 'Share…', 'share', onShare),
      isPersonalOrg(activeOrgId) && teams.length > 0 && row('share-team', 'Share with team or group…', 'group_add', shareWithTeam),
      isRoom && row('plan', node.isPlan ? 'Remove from Plans' : 'Make this a plan', 'account_tree', () => togglePlan(node)),
      isRoom &&
        row('chat', 'Chat about this room', 'forum', () => {
          const title = node.title || 'Untitled room'
          const open = objectChat()
          // Without an account there is nobody to talk to but the assistant.
          return open ? open('room', node.id, title) : stageForAssistant(`About the room “${title}”: `)
        }),
    ]),
    ombrix: [
      row('ask', 'Ask OmbrixAssist', 'auto_awesome', () => {
        if (!isRoom) openDesk(node.id)
        stageForAssistant(`Help me with the ${kind} “${node.title || `Untitled ${kind}`}”.`)
      }),
    ],
    destructive: present([
      shared && node.sharedFromHandle !== null && row('leave', 'Leave share', 'logout', () => leaveSharedDesk(node)),
      !node.archived && row('archive', shared ? 'Archive for me' : 'Archive', 'archive', () => archiveNodes([node], true)),
      shared
        ? row('trash', 'Move to Trash', 'delete', () => {}, { disabled: true, hint: trashHint })
        : row('trash', 'Move to Trash', 'delete', () => useNodeStore.getState().remove(node.id)),
    ]),
  })
}

/** Only what is given appears. */
export interface FocusItemActions {
  open?: () => unknown
  openDesk?: () => unknown
  /** Named after a meeting, a message or a page. */
  openSource?: { label: string; run: () => unknown }
  moveToDesk?: () => unknown
  snooze?: () => unknown
  wake?: () => unknown
  assign?: () => unknown
  detach?: () => unknown
  copy?: () => unknown
  askAssist?: () => unknown
  archive?: () => unknown
}

export function buildFocusItemMenuItems(actions: FocusItemActions): ContextMenuItem[] {
  const row = (key: string, label: string, icon: string, onClick: (() => unknown) | undefined): MenuAction | false =>
    onClick !== undefined && { label, icon, testid: `focus-menu-${key}`, onClick }
  const { openSource } = actions
  return composeMenuGroups({
    object: present([
      row('open', 'Open', 'open_in_new', actions.open),
      row('open-desk', 'Open desk', 'space_dashboard', actions.openDesk),
      row('source', openSource?.label ?? '', 'link', openSource?.run),
      row('move', 'Move to a desk…', 'drive_file_move', actions.moveToDesk),
      row('snooze', 'Snooze until tomorrow', 'snooze', actions.snooze),
      row('wake', 'Bring back now', 'alarm_on', actions.wake),
      row('assign', 'Assign…', 'person_add', actions.assign),
      row('detach', 'Detach from its group', 'link_off', actions.detach),
    ]),
    clipboard: present([row('copy', 'Copy', 'content_copy', actions.copy)]),
    ombrix: present([row('ask', 'Ask OmbrixAssist', 'auto_awesome', actions.askAssist)]),
    destructive: present([row('archive', 'Archive', 'archive', actions.archive)]),
  })
}
