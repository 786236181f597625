// Describes a new agent, whose file the model then writes.
import { useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextArea, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import styles from './mindmap.module.css'

const TIERS = ['haiku', 'sonnet', 'opus'] as const
const TOOLS = ['Read', 'Write', 'Edit', 'Bash', 'Glob', 'Grep', 'WebFetch', 'WebSearch', 'Agent']

/** A hyphen at the end stays: the next letter may follow. */
const toSlug = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, 60)

interface Props {
  /** The labels down to the idea. */
  path: readonly string[]
  onCreated: (slug: string) => void
  onClose: () => void
}

export function AgentCreationWizard({ path, onCreated, onClose }: Props) {
  const label = path.at(-1) ?? ''
  const [slug, setSlug] = useState(() => toSlug(label).replace(/-$/, ''))
  const [{ description, purpose }, setWords, forgetWords] = useKeptWords(`new agent ${path.join(' › ')}`, {
    description: `Designed for: ${label}.`,
    purpose: `Context: ${path.join(' › ')}\n\nAgent should: [describe what the agent does, step by step]`,
  })
  const [model, setModel] = useState<(typeof TIERS)[number]>('sonnet')
  const [tools, setTools] = useState<readonly string[]>(['Read', 'Write', 'Grep'])
  const [writing, setWriting] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const isReady = slug.trim() && description.trim() && purpose.trim()

  async function create() {
    setWriting(true)
    setError(null)
    const draft = { slug, description, model, tools, purpose, contextPath: path }
    const answer = await api.agents
      .create(draft)
      .catch((fault: unknown) => ({ ok: false as const, error: `Creation failed: ${fault instanceof Error ? fault.message : fault}` }))
    setWriting(false)
    if (!answer.ok) return setError(answer.error)
    forgetWords()
    onCreated(answer.slug)
  }
  return (
    <Dialog
      title="New agent"
      width={520}
      corner={<IconButton small icon="close" label="Close" onClick={onClose} />}
      onClose={onClose}
      onEnter={writing || !isReady ? undefined : () => void create()}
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
          <Button tone="primary" disabled={writing || !isReady} onClick={() => void create()}>
            {writing ? 'Writing .md…' : 'Create agent'}
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <TextField label="Slug (filename)" value={slug} onChange={(text) => setSlug(toSlug(text))} />
        <TextField
          label="One-line description"
          value={description}
          onChange={(text) => setWords((before) => ({ ...before, description: text }))}
        />
        <Segmented label="Model tier" value={model} options={TIERS.map((value) => ({ value, label: value }))} onChange={setModel} />
        <fieldset>
          <legend>Tools available to this agent</legend>
          {TOOLS.map((tool) => (
            <Check
              key={tool}
              label={tool}
              checked={tools.includes(tool)}
              onChange={(on) => setTools(TOOLS.filter((one) => (one === tool ? on : tools.includes(one))))}
            />
          ))}
        </fieldset>
        <TextArea
          label="Purpose — what should it do?"
          rows={5}
          value={purpose}
          onChange={(text) => setWords((before) => ({ ...before, purpose: text }))}
        />
        {error && (
          <p role="alert" className={styles.wrong}>
            {error}
          </p>
        )}
      </div>
    </Dialog>
  )
}
