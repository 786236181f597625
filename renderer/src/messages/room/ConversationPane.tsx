// The open conversation: its name and what can be done with it, its messages, and the place to write.
import { useEffect, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { TeamConversation, TeamMessage } from '../../../../shared/service/messages.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import type { MenuAction } from '../../lib/menu/items.ts'
import { joinMenuGroups } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { usePeopleCalls } from '../../lib/services/callPeople.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useCardFloor } from '../../lib/view/floatingCards.ts'
import { MessageComposer } from '../composer/MessageComposer.tsx'
import { conversationTitle, otherMember } from '../names.ts'
import { openChatPanel } from '../panels/panelStore.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { showConversation } from '../store/seen.ts'
import { useChosen } from './chosen.ts'
import { MessageList } from './MessageList.tsx'
import { meetIn } from './meet.ts'
import { pinConversationToDesk } from './pinToDesk.ts'
import styles from './room.module.css'
import { Typing } from './Typing.tsx'

const LEVELS = [
  ['all', 'Every message'],
  ['mentions', 'Mentions only'],
  ['none', 'Nothing'],
] as const

async function leave({ id, title }: TeamConversation, accountId: string): Promise<void> {
  const body = 'You get no more messages from it. You can join again under “Channels” while it is open.'
  if (!(await askToConfirm({ title: `Leave “${title}”?`, body, confirmLabel: 'Leave' }))) return
  await useMessagingStore.getState().removeMember(id, accountId)
  useMessagingStore.setState({ activeId: null, activeThreadId: null })
}

function menuOf(conversation: TeamConversation, myId: string | undefined) {
  const { id, kind, notifLevel = 'all', visibility, mayManage } = conversation
  const isChannel = kind !== 'dm'
  const { setNotif, setVisibility } = useMessagingStore.getState()
  const open = (panel: Parameters<typeof openChatPanel>[0]) => () => openChatPanel(panel, id)
  const reading: MenuAction[] = [
    { label: 'Recall', icon: 'history_toggle_off', onClick: open('recall') },
    ...(isChannel ? [{ label: 'Pulse', icon: 'monitoring', onClick: open('pulse') }] : []),
    { label: 'Pinned messages', icon: 'keep', onClick: open('pins') },
  ]
  const setting: MenuAction[] = [
    {
      label: 'Notify me of',
      icon: 'notifications',
      children: LEVELS.map(([level, label]) => ({ label, checked: notifLevel === level, onClick: () => void setNotif(id, level) })),
    },
  ]
  if (isChannel) {
    setting.push(
      { label: 'Scheduled AI tasks', icon: 'schedule', onClick: open('schedules') },
      { label: 'People…', icon: 'group', onClick: open('members') },
    )
  }
  if (isChannel && mayManage) {
    setting.push({
      label: 'Anybody of the organisation may join',
      checked: visibility === 'open',
      onClick: () => void setVisibility(id, visibility === 'open' ? 'closed' : 'open'),
    })
  }
  const last: MenuAction[] =
    isChannel && myId ? [{ label: 'Leave…', icon: 'logout', danger: true, onClick: () => void leave(conversation, myId) }] : []
  return joinMenuGroups([reading, setting, last])
}

const showThread = ({ id }: TeamMessage) => void useMessagingStore.getState().openThread(id)

export function ConversationPane({ conversation }: { conversation: TeamConversation }) {
  const { id, kind, members } = conversation
  const myId = useAccountStore(({ account }) => account?.id)
  const { meet } = usePeopleCalls()
  const { send, notifyTyping, loadPins } = useMessagingStore.getState()
  const title = conversationTitle(conversation, myId)
  const hasGone = otherMember(conversation, myId)?.hasClosed
  const { times } = useChosen()
  useCardFloor()
  const [before] = useState(times)
  useEffect(() => showConversation(id), [id])
  useEffect(() => void loadPins(id), [id, loadPins])
  return (
    <section className={styles.room} aria-label={title}>
      <header>
        <h2>{title}</h2>
        {kind !== 'dm' && (
          <button type="button" className={styles.count} onClick={() => openChatPanel('members', id)}>
            {counted(members.length, 'person', 'people')}
          </button>
        )}
        <span className={styles.space} />
        <IconButton icon="search" label="Search messages" onClick={() => openChatPanel('search')} />
        <IconButton icon="add_to_home_screen" label="Pin to the desk" onClick={() => void pinConversationToDesk({ id, title })} />
        {meet && <IconButton icon="video_call" label="Start a meeting" onClick={() => meetIn(conversation, meet)} />}
        <IconButton icon="more_horiz" label="More actions" onClick={(event) => openMenu(event.currentTarget, menuOf(conversation, myId))} />
      </header>
      <MessageList key={id} conversation={conversation} onThread={showThread} />
      <div className={styles.foot} data-card-floor>
        <Typing conversationId={id} />
        {hasGone ? (
          <p className={styles.gone}>{title} has closed their account. What you wrote to each other stays here.</p>
        ) : (
          <MessageComposer key={id} conversationId={id} onSend={send} onTyping={notifyTyping} chosen={times - before} />
        )}
      </div>
    </section>
  )
}
