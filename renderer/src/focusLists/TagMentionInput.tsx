// One field for tags and for the people, desks, rooms and plans an item is about. "@" looks for one of those.
import { type KeyboardEvent, useMemo, useRef, useState } from 'react'
import type { ItemMention } from '../../../shared/workItems/mentions.ts'
import { normalizeTag } from '../../../shared/workItems/tags.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { MenuRow, MenuSurface } from '../lib/kit/Menu.tsx'
import { personName } from '../lib/services/personName.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { usePeopleStore } from '../lib/stores/people.ts'
import styles from './TagMentionInput.module.css'

const ICONS = { person: 'person', desk: 'space_dashboard', room: 'meeting_room', plan: 'account_tree' } as const
const MOST = 8

export interface TagMentionInputProps {
  tags: readonly string[]
  mentions: readonly ItemMention[]
  onTags: (tags: string[]) => void
  onMentions: (mentions: ItemMention[]) => void
  placeholder?: string
  autoFocus?: boolean
}

export function TagMentionInput(props: TagMentionInputProps) {
  const { tags, mentions, onTags, onMentions, autoFocus } = props
  const { placeholder = 'Add tags — @ mentions a person, desk, room or plan' } = props
  const [text, setText] = useState('')
  const [active, setActive] = useState(0)
  const input = useRef<HTMLInputElement>(null)
  const query = text.startsWith('@') ? text.slice(1).trim().toLowerCase() : null
  const candidates = useCandidates(query, mentions)
  // What was mentioned may have been renamed since.
  const nodes = useNodeStore((state) => state.nodes)
  const current = candidates[active % Math.max(1, candidates.length)]

  const pick = ({ kind, id, title }: ItemMention) => {
    onMentions([...mentions, { kind, id, title }])
    setText('')
    setActive(0)
    input.current?.focus()
  }
  const addTag = () => {
    const tag = normalizeTag(text.replaceAll(',', ' '))
    if (tag && !tags.includes(tag)) onTags([...tags, tag])
    setText('')
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const { key } = event
    if (event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[key]
    if (query !== null && step && candidates.length) setActive((active + step + candidates.length) % candidates.length)
    else if (query !== null && current && (key === 'Enter' || key === 'Tab')) pick(current)
    else if (key === 'Escape' && text) setText('')
    // Nobody has that name: the words stay, and the form is not sent.
    else if (query && key === 'Enter') setActive(0)
    else if (query === null && text.trim() && (key === 'Enter' || key === ',')) addTag()
    else if (key === 'Backspace' && !text && tags.length) return onTags(tags.slice(0, -1))
    else if (key === 'Backspace' && !text && mentions.length) return onMentions(mentions.slice(0, -1))
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <div className={styles.field}>
      {mentions.map((mention) => {
        const title = nodes.find(({ id }) => id === mention.id)?.title || mention.title
        return (
          <span key={`${mention.kind}:${mention.id}`} className={styles.chip} data-tip={tipOf({ ...mention, title })}>
            <SymbolIcon name={ICONS[mention.kind]} size={14} />
            {title}
            <Remove name={title} onClick={() => onMentions(mentions.filter((one) => one !== mention))} />
          </span>
        )
      })}
      {tags.map((tag) => (
        <span key={tag} className={styles.chip}>
          <SymbolIcon name="sell" size={14} />
          {tag}
          <Remove name={tag} onClick={() => onTags(tags.filter((one) => one !== tag))} />
        </span>
      ))}
      <input
        ref={input}
        // biome-ignore lint/a11y/noAutofocus: only where the caller opens the field for typing
        autoFocus={autoFocus}
        value={text}
        aria-label="Tags and mentions"
        placeholder={tags.length + mentions.length ? '' : placeholder}
        onChange={(event) => {
          setText(event.target.value)
          setActive(0)
        }}
        onKeyDown={onKeyDown}
        onBlur={() => query === null && text.trim() && addTag()}
      />
      {query !== null && candidates.length > 0 && (
        <MenuSurface className={styles.list} aria-label="Mentions" onPointerDown={(event) => event.preventDefault()}>
          {candidates.map((candidate) => (
            <MenuRow
              key={`${candidate.kind}:${candidate.id}`}
              icon={ICONS[candidate.kind]}
              label={candidate.title}
              end={candidate.hint}
              active={candidate === current}
              onClick={() => pick(candidate)}
            />
          ))}
        </MenuSurface>
      )}
    </div>
  )
}

const tipOf = ({ kind, title }: ItemMention) => (kind === 'person' ? `${title} — mentioned` : title)

const Remove = ({ name, onClick }: { name: string; onClick: () => void }) => (
  <button type="button" aria-label={`Remove ${name}`} onClick={onClick}>
    <SymbolIcon name="close" size={12} />
  </button>
)

function useCandidates(query: string | null, mentions: readonly ItemMention[]): (ItemMention & { hint: string })[] {
  const people = usePeopleStore((state) => state.people)
  const nodes = useNodeStore((state) => state.nodes)
  return useMemo(() => {
    if (query === null) return []
    const named = people.map((person) => ({
      kind: 'person' as const,
      id: person.accountId,
      title: personName(person),
      hint: person.handle,
    }))
    const places = nodes.flatMap((node) => {
      if (node.archived || (node.kind !== 'task' && node.kind !== 'folder')) return []
      const [kind, hint] =
        node.kind === 'task' ? (['desk', 'Desk'] as const) : node.isPlan ? (['plan', 'Plan'] as const) : (['room', 'Room'] as const)
      return [{ kind, id: node.id, title: node.title || `Untitled ${kind}`, hint }]
    })
    const taken = new Set(mentions.map(({ kind, id }) => `${kind}:${id}`))
    return [...named, ...places]
      .filter(({ kind, id, title }) => !taken.has(`${kind}:${id}`) && title.toLowerCase().includes(query))
      .slice(0, MOST)
  }, [query, people, nodes, mentions])
}
