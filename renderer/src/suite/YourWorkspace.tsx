// What the user was at: time ahead, desks, documents and who else is here.
import { type ReactNode, useEffect, useState } from 'react'
import type { Node } from '../../../shared/records/node.ts'
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import { documentLook } from '../home/index.ts'
import { api } from '../lib/api/index.ts'
import { formatShortWeekday, formatTime, formatTimeAgo } from '../lib/dates.ts'
import { Avatar, colourOfPerson } from '../lib/kit/Avatar.tsx'
import { Chip, type ChipProps } from '../lib/kit/Chip.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Row } from '../lib/kit/Row.tsx'
import { SectionCard } from '../lib/page/SectionCard.tsx'
import { usePeopleCalls } from '../lib/services/callPeople.ts'
import { listOpenDesks } from '../lib/services/deskNodes.ts'
import { nameOfBlock } from '../lib/services/nameOfBlock.ts'
import { personName } from '../lib/services/personName.ts'
import { openDeskById } from '../lib/services/searchHits.ts'
import { isToolOn } from '../lib/services/toolSwitches.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { PRESENCE, usePresenceStore } from '../lib/stores/presence.ts'
import { useTimeBlockStore } from '../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useToday } from '../lib/useToday.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import styles from './Suite.module.css'

const DAY_MS = 86_400_000

function useUpcoming(): TimeBlock[] | null {
  const [blocks, setBlocks] = useState<TimeBlock[] | null>(null)
  const planned = useTimeBlockStore((state) => state.blocks)
  const today = useToday()
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is planned, moved or deleted elsewhere in the window asks again
  useEffect(() => {
    const now = Date.now()
    api.timeBlocks.list(now, now + 7 * DAY_MS).then(
      (all) => setBlocks(all.filter(({ startMs }) => startMs > now).sort((a, b) => a.startMs - b.startMs)),
      () => setBlocks([]),
    )
  }, [planned, today])
  return blocks
}

const deskState = ({ status }: Node): { label: string; tone?: ChipProps['tone'] } => {
  if (status === 'in_progress') return { label: 'doing', tone: 'info' }
  return status === 'parked' ? { label: 'parked' } : { label: 'open', tone: 'warn' }
}

const List = ({ none, children }: { none: string; children: ReactNode[] }) =>
  children.length ? <div>{children}</div> : <p className={styles.quiet}>{none}</p>

function Upcoming() {
  const blocks = useUpcoming()
  // The names of what the time was planned for.
  useNodeStore((state) => state.nodes)
  useWorkItemStore((state) => state.items)
  const { goCalendar } = useViewStore.getState()
  return (
    <SectionCard title="Upcoming" action={{ label: 'Calendar', onClick: goCalendar }}>
      {blocks ? (
        <List none="Nothing scheduled in the next week.">
          {blocks.slice(0, 5).map((block) => (
            <Row
              key={block.id}
              icon="schedule"
              label={nameOfBlock(block)}
              end={`${formatShortWeekday(block.startMs)} ${formatTime(block.startMs)}`}
              onClick={goCalendar}
            />
          ))}
        </List>
      ) : (
        <p className={styles.quiet}>Loading…</p>
      )}
    </SectionCard>
  )
}

function Online() {
  const peers = usePresenceStore((state) => state.peers)
  const { call } = usePeopleCalls()
  const online = Object.values(peers).filter(({ status }) => status !== 'offline')
  const action = isToolOn('people-map') ? { label: 'People Map', onClick: useViewStore.getState().goPeopleMap } : undefined
  return (
    <SectionCard title="Who's online" action={action}>
      <List none="Nobody else is online right now.">
        {online.slice(0, 5).map((peer) => {
          const name = personName(peer)
          return (
            <div key={peer.accountId} className={styles.peer}>
              <Avatar small name={name || 'teammate'} colour={colourOfPerson(peer.handle || name)} named={false} />
              <span className={styles.who}>
                {name}
                <small>{peer.workingOn ?? PRESENCE[peer.status].label}</small>
              </span>
              {call && isToolOn('calls') && (
                <IconButton
                  small
                  icon="video_call"
                  label={`Call ${name || 'teammate'}`}
                  data-tip="Start a video call"
                  onClick={() => call({ accountId: peer.accountId, handle: peer.handle || peer.accountId }, 'video')}
                />
              )}
            </div>
          )
        })}
      </List>
      {online.length > 5 && <p className={styles.quiet}>+{online.length - 5} more online</p>}
    </SectionCard>
  )
}

export function YourWorkspace() {
  const nodes = useNodeStore((state) => state.nodes)
  const documents = useDocumentsStore((state) => state.list)
  const view = useViewStore.getState()
  useEffect(() => {
    useDocumentsStore
      .getState()
      .refresh()
      .catch((error) => console.error('[suite] the documents could not be read:', error))
  }, [])
  const newest = <T extends { updatedAt: number }>(list: readonly T[]) => list.toSorted((a, b) => b.updatedAt - a.updatedAt)
  const desks = newest(listOpenDesks(nodes))
  return (
    <section className={styles.workspace}>
      <h2>Your workspace</h2>
      <div>
        {isToolOn('calendar') && <Upcoming />}
        <SectionCard title="My desks" action={{ label: 'All desks', onClick: view.goAllTasks }}>
          <List none="No open desks. Enjoy the clear deck.">
            {desks
              .filter(({ status }) => status !== 'done')
              .slice(0, 5)
              .map((desk) => {
                const { label, tone } = deskState(desk)
                return (
                  <Row
                    key={desk.id}
                    icon="desk"
                    tone="sky"
                    label={desk.title || 'Untitled task'}
                    end={<Chip tone={tone}>{label}</Chip>}
                    onClick={() => openDeskById(desk.id)}
                  />
                )
              })}
          </List>
        </SectionCard>
        <SectionCard title="Recent desks">
          <List none="No desks yet. Create one from the hero above.">
            {desks.slice(0, 4).map(({ id, title, updatedAt }) => (
              <Row
                key={id}
                icon="desk"
                tone="sky"
                label={title || 'Untitled task'}
                end={formatTimeAgo(updatedAt)}
                onClick={() => openDeskById(id)}
              />
            ))}
          </List>
        </SectionCard>
        {isToolOn('documents') && (
          <SectionCard title="Recent documents" action={{ label: 'All documents', onClick: view.goDocuments }}>
            <List none="No documents yet.">
              {newest(documents)
                .slice(0, 5)
                .map(({ id, title, updatedAt, docType, widgetKind }) => (
                  <Row
                    key={id}
                    {...documentLook(docType, widgetKind)}
                    label={title || 'Untitled'}
                    end={formatTimeAgo(updatedAt)}
                    onClick={() => view.goDocument(id)}
                  />
                ))}
            </List>
          </SectionCard>
        )}
        <Online />
      </div>
    </section>
  )
}
