// Every agent on every desk, and when it last worked.

import { useEffect, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { parseAgentWidgetContent } from '../../lib/agentContent.ts'
import { resolveAgentProfile, useAgentProfileStore } from '../../lib/agentProfiles.ts'
import { api } from '../../lib/api/index.ts'
import { formatMoment } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { Table } from '../../lib/kit/Table.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './lists.module.css'

function AgentRow({ agent, desk }: { agent: Widget; desk: string }) {
  const { instruction, enabled, trigger, lastRunAt, profileId } = parseAgentWidgetContent(agent.content)
  const custom = useAgentProfileStore((state) => state.custom)
  const open = () => openDeskById(agent.taskId)
  return (
    <tr data-tip={instruction || undefined} onClick={open}>
      <td>
        <button type="button" className={styles.name} onClick={open}>
          <SymbolIcon name="smart_toy" size={18} />
          <span>
            <b>{agent.title.trim() || 'Untitled agent'}</b>
            <small>
              {resolveAgentProfile(profileId, custom).name} on {desk}
            </small>
          </span>
        </button>
      </td>
      <td>{enabled ? <Chip tone="good">Active, {trigger}</Chip> : <Chip>Paused</Chip>}</td>
      <td>{lastRunAt ? formatMoment(lastRunAt) : 'Never'}</td>
    </tr>
  )
}

export default function AgentsView() {
  const [agents, setAgents] = useState<readonly Widget[] | null>(null)
  const [fault, setFault] = useState(false)
  const nodes = useNodeStore((state) => state.nodes)
  useEffect(() => {
    api.widgets.listByKind('agent').then(setAgents, () => setFault(true))
  }, [])
  const deskOf = ({ taskId }: Widget) => nodes.find(({ id }) => id === taskId)?.title || 'Untitled desk'
  return (
    <div className={styles.page} data-testid="agents-screen">
      <PageHeader title="Agents" subtitle="Every desk agent across your workspace, and the desk each one runs on" />
      {fault && <p className={styles.fault}>Your agents could not be read. They are still on their desks: come back in a moment.</p>}
      {!agents && !fault && <Skeleton className={styles.paper} lines={4} />}
      {agents?.length === 0 && (
        <EmptyState
          icon="smart_toy"
          title="No agents yet"
          className={styles.empty}
          action={<Button onClick={() => useViewStore.getState().goOmbriDesk('desk')}>Open my desk</Button>}
        >
          You have not placed any agents yet. Open a desk and add an agent work widget to put a standing AI worker to work, and it will
          appear here.
        </EmptyState>
      )}
      {agents && agents.length > 0 && (
        <div className={styles.paper}>
          <Table>
            <thead>
              <tr>
                <th>Agent</th>
                <th>Status</th>
                <th>Last run</th>
              </tr>
            </thead>
            <tbody>
              {agents.map((agent) => (
                <AgentRow key={agent.id} agent={agent} desk={deskOf(agent)} />
              ))}
            </tbody>
          </Table>
        </div>
      )}
    </div>
  )
}
