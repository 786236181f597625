// Things of the workspace that may belong to a request. Only what the user adds is sent with it.
import { useEffect, useState } from 'react'
import type { ContextSuggestion } from '../../../bridge/families/aiContext.ts'
import { api } from '../lib/api/index.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import styles from './RequestSources.module.css'

interface Props {
  prompt: string
  taskId: string | null
  added: ReadonlySet<string>
  onToggle: (id: string) => void
  disabled: boolean
}

const SHORTEST = 8
const WAIT = 400

export function RelatedThingsList({ prompt, taskId, added, onToggle, disabled }: Props) {
  const [found, setFound] = useState<readonly ContextSuggestion[]>([])
  const [gone, setGone] = useState<ReadonlySet<string>>(new Set())
  const [open, setOpen] = useState(true)
  const wanted = prompt.trim()
  useEffect(() => {
    if (wanted.length < SHORTEST) return setFound([])
    let left = false
    const timer = setTimeout(() => {
      api.aiContext.propose({ prompt: wanted, taskId }).then(
        (answer) => !left && setFound(answer),
        () => !left && setFound([]),
      )
    }, WAIT)
    return () => {
      left = true
      clearTimeout(timer)
    }
  }, [wanted, taskId])
  const shown = found.filter(({ id }) => !gone.has(id))
  if (!shown.length) return null
  const count = shown.filter(({ id }) => added.has(id)).length
  const dismiss = (id: string) => {
    if (added.has(id)) onToggle(id)
    setGone(new Set([...gone, id]))
  }
  return (
    <section className={styles.related}>
      <button type="button" aria-expanded={open} onClick={() => setOpen(!open)}>
        <SymbolIcon name={open ? 'expand_more' : 'chevron_right'} size={16} />
        {shown.length} {shown.length === 1 ? 'thing' : 'things'} from your workspace look related
        {count > 0 && <em> · {count} added</em>}
      </button>
      {open && (
        <ul>
          {shown.map(({ id, kind, label, detail, why, preview }) => (
            <li key={id}>
              <SymbolIcon name={kind === 'file' ? 'description' : 'widgets'} size={16} />
              <span title={preview}>
                <strong>{label}</strong>
                <small>{[detail, why].filter(Boolean).join(' · ')}</small>
              </span>
              <Button small tone={added.has(id) ? 'soft' : 'normal'} disabled={disabled} onClick={() => onToggle(id)}>
                {added.has(id) ? 'Added' : 'Add to prompt'}
              </Button>
              <IconButton
                small
                icon="close"
                label={`Don’t send ${label}`}
                data-tip="Don’t send this"
                disabled={disabled}
                onClick={() => dismiss(id)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
