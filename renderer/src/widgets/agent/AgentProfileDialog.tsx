// A new profile for agents, written by hand or drafted from a description.
import { useState } from 'react'
import { type AgentProfile, newAgentProfile } from '../../lib/agentProfiles.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextArea, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import styles from './agent.module.css'

const ICONS: Readonly<Record<string, string>> = {
  smart_toy: 'Robot',
  psychology: 'Thinking',
  travel_explore: 'Research',
  checklist: 'List',
  edit_note: 'Writing',
  table_chart: 'Table',
  rule: 'Checks',
  gavel: 'Law',
  payments: 'Money',
  campaign: 'News',
  code: 'Code',
  school: 'Learning',
}
const CHOICES = Object.entries(ICONS).map(([value, label]) => ({ value, label, icon: value }))

export function AgentProfileDialog({ onClose, onSave }: { onClose: () => void; onSave: (profile: AgentProfile) => void }) {
  const [{ wish, name, blurb, prompt }, setWords, forgetWords] = useKeptWords('new agent profile', {
    wish: '',
    name: '',
    blurb: '',
    prompt: '',
  })
  const write = (part: Partial<Record<'wish' | 'name' | 'blurb' | 'prompt', string>>) => setWords((before) => ({ ...before, ...part }))
  const [drafting, setDrafting] = useState(false)
  const [icon, setIcon] = useState('smart_toy')
  const [error, setError] = useState<string | null>(null)

  async function draft() {
    setDrafting(true)
    setError(null)
    const failed = { ok: false as const, error: '' }
    const answer = await api.agents.designProfile(wish.trim()).catch(() => failed)
    setDrafting(false)
    if (!answer.ok) return setError(answer.error || 'Could not generate a profile.')
    write({ name: answer.name, blurb: answer.blurb, prompt: answer.systemPrompt })
  }
  function save() {
    if (!name.trim() || !prompt.trim()) return setError('A name and a description of how it works are required.')
    forgetWords()
    onSave(
      newAgentProfile({
        name: name.trim().slice(0, 40),
        blurb: blurb.trim().slice(0, 120) || 'Custom profile',
        icon,
        systemPrompt: prompt.trim().slice(0, 1200),
      }),
    )
  }
  return (
    <Dialog
      title="New agent profile"
      width={520}
      corner={<IconButton small icon="close" label="Close" onClick={onClose} />}
      closeOnBackdrop={false}
      testId="agent-profile-dialog"
      onClose={onClose}
      onEnter={save}
      actions={
        <>
          <Button
            onClick={() => {
              forgetWords()
              onClose()
            }}
          >
            Cancel
          </Button>
          <Button tone="primary" onClick={save}>
            Save profile
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <p>A job description that shapes how this agent works.</p>
        <TextArea
          label="Describe what you need this agent to be great at"
          placeholder="e.g. reviews supplier contracts and flags risky or unusual clauses with a short rationale"
          rows={2}
          value={wish}
          onChange={(text) => write({ wish: text })}
        />
        <Button small tone="soft" icon="auto_awesome" disabled={drafting || !wish.trim()} onClick={() => void draft()}>
          {drafting ? 'Drafting…' : 'Draft with AI'}
        </Button>
        <Segmented label="Icon" iconsOnly value={icon} options={CHOICES} onChange={setIcon} />
        <TextField
          aria-label="Name"
          placeholder="Profile name (e.g. Contract Reviewer)"
          value={name}
          onChange={(text) => write({ name: text })}
        />
        <TextField aria-label="Summary" placeholder="One-line summary" value={blurb} onChange={(text) => write({ blurb: text })} />
        <TextArea
          label="How it works (its expertise + approach)"
          placeholder="You are a … You approach work by …"
          rows={5}
          value={prompt}
          onChange={(text) => write({ prompt: text })}
        />
        {error && (
          <p role="alert" className={styles.wrong}>
            {error}
          </p>
        )}
        <small>A profile changes how the agent thinks, never how its output is saved — your data stays safe.</small>
      </div>
    </Dialog>
  )
}
