// Every agent that lives on a desk, with what it does and when it last ran.
import { useEffect, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { parseWireConfig } from '../../lib/agentContent.ts'
import { resolveAgentProfile, useAgentProfileStore } from '../../lib/agentProfiles.ts'
import { api } from '../../lib/api/index.ts'
import { Chip } from '../../lib/kit/Chip.tsx'
import { showOnDesk } from '../../lib/services/showOnDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import styles from './agent.module.css'

function readAgent(widget: Widget) {
  const { instruction, profileId, trigger, enabled, lastRunAt } = parseWireConfig(widget.content)
  return {
    instruction,
    profile: profileId ? resolveAgentProfile(profileId, useAgentProfileStore.getState().custom).name : 'Agent',
    state: enabled ? `Active, ${trigger}` : 'Paused',
    isActive: enabled,
    lastRun: lastRunAt === null ? 'Never' : formatTimeAgo(lastRunAt),
  }
}

export function DeskAgentsList() {
  const [agents, setAgents] = useState<readonly Widget[] | null>(null)
  const [failed, setFailed] = useState(false)
  const nodes = useNodeStore((state) => state.nodes)
  useEffect(() => {
    api.widgets.listByKind('agent').then(
      (found) => setAgents(found.filter(({ archived }) => !archived)),
      () => setFailed(true),
    )
  }, [])
  return (
    <section>
      <h2>Desk agents</h2>
      {!agents && <p className={styles.about}>{failed ? 'Your agents could not be read. Open this tab again.' : 'Loading your agents…'}</p>}
      {agents?.length === 0 && (
        <p className={styles.about}>
          No desk agents yet. Add an agent widget to a desk to put a standing AI worker to work; it shows up here.
        </p>
      )}
      <ul className={styles.agents}>
        {agents?.map((widget) => {
          const { instruction, profile, state, isActive, lastRun } = readAgent(widget)
          const desk = nodes.find(({ id }) => id === widget.taskId)?.title || 'Untitled desk'
          return (
            <li key={widget.id}>
              <button type="button" data-tip={instruction || undefined} onClick={() => showOnDesk(widget.taskId, widget.id)}>
                <strong>{widget.title || 'Untitled agent'}</strong>
                <Chip tone={isActive ? 'good' : undefined}>{state}</Chip>
                <small>
                  {profile} on {desk} · {lastRun}
                </small>
              </button>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
