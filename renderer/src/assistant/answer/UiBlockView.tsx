// Small controls inside an answer. What is chosen becomes the user's next message.
import { useState } from 'react'
import type { CardsBlock, ChatUiBlock, ChoicesBlock, IconRowBlock, ScaleBlock } from '../../../../shared/assistant/blocks.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './answer.module.css'

interface UiBlockProps<Block> {
  block: Block
  enabled: boolean
  onSubmit?: (text: string) => void
}

/** A label is said as the user would say it. */
const spoken = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .replace(/[\s.…:]+$/, '')
    .trim()

function Choices({ block: { prompt, options, multi }, enabled, onSubmit }: UiBlockProps<ChoicesBlock>) {
  const [picked, setPicked] = useState<ReadonlySet<string>>(new Set())
  const press = (id: string, label: string) => {
    if (!multi) return onSubmit?.(label)
    const next = new Set(picked)
    if (!next.delete(id)) next.add(id)
    setPicked(next)
  }
  const labels = options.filter(({ id }) => picked.has(id)).map(({ label }) => label)
  return (
    <fieldset className={styles.choices} aria-label={prompt ?? 'Choose'}>
      {prompt && <p>{prompt}</p>}
      {options.map(({ id, label, icon, description }) => (
        <button
          key={id}
          type="button"
          className={styles.option}
          disabled={!enabled}
          aria-pressed={multi ? picked.has(id) : undefined}
          data-tip={description ? `${label} — ${description}` : undefined}
          onClick={() => press(id, label)}
        >
          {(picked.has(id) || icon) && <SymbolIcon name={picked.has(id) ? 'check' : (icon ?? '')} size={16} />}
          <span>
            {label}
            {description && <small>{description}</small>}
          </span>
        </button>
      ))}
      {multi && (
        <Button tone="soft" disabled={!enabled || !labels.length} onClick={() => onSubmit?.(labels.join(', '))}>
          {labels.length ? `Send ${labels.length} picked` : 'Send'}
        </Button>
      )}
    </fieldset>
  )
}

function Scale({ block: { label, min, max, minLabel, maxLabel }, enabled, onSubmit }: UiBlockProps<ScaleBlock>) {
  const [value, setValue] = useState(() => Math.round((min + max) / 2))
  const [moved, setMoved] = useState(false)
  return (
    <div className={styles.scale}>
      <p>
        {label} <output>{value}</output>
      </p>
      <input
        type="range"
        aria-label={label}
        disabled={!enabled}
        {...{ min, max, value }}
        step={1}
        onChange={(event) => {
          setValue(Number(event.target.value))
          setMoved(true)
        }}
      />
      <footer>
        <small>{minLabel ?? min}</small>
        <Button small tone="soft" disabled={!enabled || !moved} onClick={() => onSubmit?.(`${label}: ${value}`)}>
          Send
        </Button>
        <small>{maxLabel ?? max}</small>
      </footer>
    </div>
  )
}

const IconRow = ({ block, enabled, onSubmit }: UiBlockProps<IconRowBlock>) => (
  <div className={styles.iconRow}>
    {block.items.map(({ icon, label }) => (
      <button key={label} type="button" className={styles.option} disabled={!enabled} onClick={() => onSubmit?.(spoken(label))}>
        <SymbolIcon name={icon} size={16} />
        <span>{label}</span>
      </button>
    ))}
  </div>
)

const Cards = ({ block: { items }, enabled, onSubmit }: UiBlockProps<CardsBlock>) => (
  <div className={styles.cards} data-many={items.length > 1 || undefined}>
    {items.map(({ title, icon, body }) => (
      <button
        key={title}
        type="button"
        className={styles.option}
        disabled={!enabled}
        data-tip={enabled ? undefined : (body ?? title)}
        onClick={() => onSubmit?.(spoken(title))}
      >
        {icon && <SymbolIcon name={icon} size={18} />}
        <span>
          {title}
          {body && <small>{body}</small>}
        </span>
      </button>
    ))}
  </div>
)

export function UiBlockView({ block, enabled: wanted, onSubmit }: UiBlockProps<ChatUiBlock>) {
  const given = { enabled: wanted && !!onSubmit, onSubmit }
  switch (block.type) {
    case 'choices':
      return <Choices block={block} {...given} />
    case 'scale':
      return <Scale block={block} {...given} />
    case 'icon-row':
      return <IconRow block={block} {...given} />
    case 'cards':
      return <Cards block={block} {...given} />
    default:
      return null
  }
}
