// Who the agent is: a list of profiles, each to work by or to try in a copy of the agent.
import { type RefObject, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { type AgentProfile, listAgentProfiles, newAgentProfile, useAgentProfileStore } from '../../lib/agentProfiles.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import styles from './agent.module.css'
import { copyAgentWithProfile } from './copyAgent.ts'

interface Props {
  anchor: RefObject<Element | null>
  agent: Widget
  instruction: string
  chosen: AgentProfile
  onChoose: (profile: AgentProfile) => void
  /** A profile made from the instruction, not saved yet. */
  onDrafted: (profile: AgentProfile) => void
  onNew: () => void
  onClose: () => void
}

export const tellCopyFailed = () => showNotice({ text: 'The agent could not be copied.', icon: 'warning' }, 8000)

export function ProfileChooser({ anchor, agent, instruction, chosen, onChoose, onDrafted, onNew, onClose }: Props) {
  const { custom, remove } = useAgentProfileStore()
  const [drafting, setDrafting] = useState(false)
  async function draft() {
    setDrafting(true)
    const answer = await api.agents.designProfile(instruction.trim()).catch(() => null)
    setDrafting(false)
    if (!answer?.ok) return showNotice({ text: answer?.error || 'No specialist could be drafted.', icon: 'warning' }, 8000)
    const { name, blurb, systemPrompt } = answer
    onDrafted(newAgentProfile({ name, blurb: blurb || 'Custom specialist', icon: 'psychology', systemPrompt }))
  }
  const copy = (profile: AgentProfile) => {
    onClose()
    copyAgentWithProfile(agent, profile.id).catch(tellCopyFailed)
  }
  return (
    <Popover anchor={anchor} align="start" label="Profile" className={styles.chooser} onClose={onClose}>
      <ul data-testid="agent-profiles">
        {listAgentProfiles(custom).map((profile) => (
          <li key={profile.id} data-on={profile.id === chosen.id || undefined}>
            <button type="button" aria-pressed={profile.id === chosen.id} onClick={() => onChoose(profile)}>
              <SymbolIcon name={profile.icon} size={18} />
              <span className={styles.words}>
                <strong>{profile.name}</strong>
                <small>{profile.blurb}</small>
              </span>
            </button>
            <IconButton small icon="content_copy" label={`Copy this agent as ${profile.name}`} onClick={() => copy(profile)} />
            {!profile.builtIn && (
              <IconButton small icon="delete" label={`Delete the profile ${profile.name}`} onClick={() => remove(profile.id)} />
            )}
          </li>
        ))}
      </ul>
      <footer>
        <Button small tone="plain" icon="add" onClick={onNew}>
          New profile…
        </Button>
        <Button
          small
          tone="plain"
          icon="auto_awesome"
          disabled={drafting || !instruction.trim()}
          data-tip="Drafts a profile that fits the instruction"
          onClick={() => void draft()}
        >
          {drafting ? 'Drafting…' : 'Draft a specialist'}
        </Button>
      </footer>
    </Popover>
  )
}
